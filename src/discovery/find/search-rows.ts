/*
 * Connects the controls of the search tab and of the detail sheet to what they do. Topics, orders
 * and the submitted form write to the shared settings and search at once. The filters only write
 * their setting, mark it as unapplied and redraw, so a search has to follow before they count. The
 * box for excluded videos needs no search, because the results at hand are sifted again on each
 * drawing.
 */
import type { SearchSettings } from '../../catalog/search-settings';
import { onAction, onHook, type Rows } from '../../shared/room';
import { runAppSearch, type SearchKind, supersedeSearch } from '../core/app-search';
import type { DiscoveryHost } from '../core/discovery-host';
import { find, searchResult } from '../core/find-state';
import { excludeVideo, launchRecommendFromRecord, pickSource, rowsOn, toggleSaved } from '../core/video-actions';
import { followFromButton } from '../followed/following';
import { similarFromButton } from '../similar/similar-sheet';
import { apiVideoDetail, repaintDetail, shownVideo } from './detail-ui';
import { SEARCH_FILTERS } from './search-ui';

/** The controls of the search tab, of its cards and of the detail sheet. */
export function searchRows(host: DiscoveryHost): Required<Rows> {
  // `shownVideo` also finds the video of the open sheet after it has left the results, so the
  // sheet's buttons keep working. The button that opens the sheet looks in the results alone, as
  // `apiVideoDetail` does.
  const onResult = rowsOn(shownVideo);

  /** Searches with what stands in the box, submitted or not. */
  function search(change: Partial<SearchSettings> = {}, kind?: SearchKind): Promise<void> {
    // The box writes each input into the settings, so the query here is what was last typed, even
    // if the form was never submitted. The change is assigned last and wins over it.
    Object.assign(find.settings, { query: find.settings.query.trim() }, change);
    return runAppSearch(host, kind);
  }

  function setFilter(change: Partial<SearchSettings>): void {
    Object.assign(find.settings, change);
    // Makes the note say that the list still belongs to the earlier search, and highlights the
    // button that applies the filters.
    find.hasUnappliedFilters = true;
    host.render();
  }

  // `allowEmpty` lets the topic hook run for an empty value too, which would stand for a choice
  // and not for a missing one.
  return {
    clicks: [
      onHook('data-app-topic', topic => search({ topic }, 'topic'), { allowEmpty: true }),
      onHook('data-app-search-order', order => search({ order })),
      onAction('app-search-apply', () => search()),
      onAction('app-search-refresh', () => {
        // An open sheet belongs to the list that is about to be replaced, so it is closed first.
        // The pending mark is cleared because this refresh fulfils it.
        host.closeSheet({ discardChain: true });
        find.isRefreshPending = false;
        find.settings.query = find.settings.query.trim();
        return supersedeSearch(host, 'refresh');
      }),
      onAction('app-search-more', () => runAppSearch(host, 'more')),
      rowsOn(searchResult)('data-app-detail', ({ id }) => apiVideoDetail(host, id)),
      onResult('data-app-save', (video, button) => toggleSaved(host, video, button)),
      onResult('data-app-use', video => pickSource(host, video)),
      onResult('data-app-recommend', (video, button) => launchRecommendFromRecord(host, video, button)),
      onResult('data-app-exclude', video => excludeVideo(host, video)),
      onResult('data-app-similar-channels', (video, button) => similarFromButton(host, video, button)),
      onResult('data-app-follow-channel', async (video, button) => {
        // Waits for the change before it repaints, so that the sheet's button shows the new state.
        // If the sheet isn't open on this video, the repaint does nothing.
        await followFromButton(host, video, button);
        repaintDetail(host, video.id);
      }),
    ],
    forms: [{ form: 'app-youtube-search-form', run: () => search() }],
    inputs: [{ field: '#app-youtube-query', run: ({ value }) => Object.assign(find.settings, { query: value }) }],
    changes: [
      { field: '#app-search-topic', run: ({ value }) => search({ topic: value }) },
      ...SEARCH_FILTERS.map(({ id, setting }) => ({
        field: `#${id}`,
        // A select gives text, and the type of the present setting decides whether it is
        // converted: '30' for the days becomes 30, 'KR' stays text. A numeric setting must
        // therefore hold a number from the start.
        run: ({ value }: { value: string }) =>
          setFilter({ [setting]: typeof find.settings[setting] === 'number' ? Number(value) : value }),
      })),
      { field: '#app-search-cc', run: box => setFilter({ ccOnly: box.matches(':checked') }) },
      {
        field: '#app-search-show-excluded',
        run(box) {
          // Changes only what is hidden, so a redraw is enough and the filters don't count as
          // unapplied.
          find.showsExcluded = box.matches(':checked');
          host.render();
        },
      },
    ],
  };
}
