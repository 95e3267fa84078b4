/*
 * Drives the workflow pages as a user would and checks that the draft, the stored projects and the
 * toasts agree afterwards. Each test opens a page with openWorkflow, presses buttons or enters
 * texts by selector, and reads the result from workflowDraft(), project(id) or the host. The draft
 * is shared by page and test, so a change made halfway through a storing is seen by both. Several
 * tests replace host methods such as importPickedFile or saveProjectWithVideo to act at the moment
 * between choosing an original and having it stored.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { watchLink } from '../bridge/video-links';
import { applyNewProjectChannel, type CreatorChannel } from '../model/creator';
import type { Project } from '../model/project';
import type { Recommendation } from '../model/recommendation';
import type { SavedSource } from '../model/sources';
import { partOf } from '../shared/html';
import { forgetProject, workflowDraft } from './core/draft';
import type { WorkflowHost } from './core/workflow-host';
import { workflowSourcesSheet } from './making/link-ui';
import { action, openWorkflow, original, VIDEO_A, VIDEO_B, videoFile } from './testing';

/**
 * Spread into an original to tie it to video A. Tests leave it out when the file must count as one
 * without a video.
 */
const ofA = { sourceYoutubeId: VIDEO_A };
/**
 * A draft that has video A and is linked to project 'a'. Some tests use it without storing a
 * project 'a', so the link then leads to no project.
 */
const onA = { id: VIDEO_A, url: watchLink(VIDEO_A), title: '김치찌개 레시피', projectId: 'a' };
/**
 * One recommendation, selected by its index 0. It serves to see whether a change keeps the cards
 * or drops them. The cast hides that start and end are the sole fields set.
 */
const cards = { recommendations: [{ start: 0, end: 5 } as Recommendation], selectedRecommendations: [0] };
const link = (id: string, fields: Partial<SavedSource> = {}) => ({
  id,
  title: `링크 ${id}`,
  url: '',
  createdAt: 1,
  ...fields,
});
/**
 * setSourceTemplate is a spy, so a test can check what was passed on to the library; the list of
 * links itself doesn't change.
 */
const libraryOf = (...links: SavedSource[]) => ({ savedSources: () => links, setSourceTemplate: vi.fn() });

test('a link that was typed but not applied counts at the launch, and leaves the former original alone', async () => {
  const a = original('a', { ...ofA, outputLanguage: 'original' });
  const { host, press, enter, toasts, project } = openWorkflow('shorts-create', { draft: onA, projects: [a] });
  // A text that names no video is refused before the draft changes, so project 'a' stays linked.
  await enter('#workflow-url', 'abc');
  await press('#workflow-ready-edit');
  expect([toasts, workflowDraft().projectId]).toEqual([['올바른 유튜브 영상 링크를 넣어주세요.'], 'a']);

  // The link has no scheme and is the short form; the draft must still hold it as the full watch
  // link. No confirm button is pressed: the launch itself takes over what stands in the field.
  await enter('#workflow-url', `youtu.be/${VIDEO_B}`);
  await press('#workflow-ready-edit');
  // No project belongs to video B, so the link is kept but the launch ends with a request for an
  // original.
  expect(toasts.at(-1)).toBe('먼저 원본 영상 선택에서 편집할 영상을 연결해주세요.');
  expect(workflowDraft()).toMatchObject({ id: VIDEO_B, url: watchLink(VIDEO_B), projectId: '' });
  // toBe asks for the same object: even an equal copy saved over the former original would fail
  // here.
  expect(project('a')).toBe(a);
  expect(host.launchEditor).not.toHaveBeenCalled();
});

test('the editor opens on the draft’s choices; the video keeps its title, and cards of another kind go', async () => {
  // The draft has no caption, and its recommendKind differs from that of the original, which has
  // none. Both matter for what the launch writes to the project.
  const draft = { ...onA, style: 'impact', headline: '두 줄\n제목', recommendKind: 'music', videoScale: 1.15 } as const;
  const projects = [original('a', { ...ofA, ...cards, caption: '원본의 자막' })];
  const { host, press, project, value } = openWorkflow('shorts-create', { draft, projects });
  expect(value('#workflow-headline')).toBe('두 줄\n제목');
  await press('#workflow-waveform-recommend');
  expect(host.launchEditor).toHaveBeenCalledWith(project('a'), { recommendMode: true, initialTab: 'trim' });
  // The draft's values win where it has them: its 'impact' arrives as 'kinetic', and 1.15 as the
  // scale. The caption is missing in the draft, so the original's own one stays.
  expect(project('a')).toMatchObject({
    style: 'kinetic',
    headline: '두 줄\n제목',
    caption: '원본의 자막',
    videoScale: 1.15,
  });
  // The cards were made without the music kind, so they must not be shown as music
  // recommendations.
  expect([project('a')?.recommendKind, project('a')?.recommendations]).toEqual(['music', undefined]);
  expect(workflowDraft().title).toBe('김치찌개 레시피');
});

test('one of another video is copied for the chosen one', async () => {
  // Original 'b' carries no video id, so linking it directly would leave the project without the
  // chosen video A.
  const { host, services, press, project, text } = openWorkflow('shorts-create', { projects: [original('b')] });
  // The title is markup on purpose: it has to come out as text wherever the page shows it.
  services.workflowPickSource({ id: VIDEO_A, title: '<img onerror=x>' });
  await press('#workflow-original-select');
  await press('[data-workflow-original="b"]');
  expect(document.querySelector('[data-workflow-source-preview]')).not.toBeNull();
  // The copy stands first under a new id, the one that the draft now links to, and 'b' stays
  // behind it.
  expect(host.projects()).toMatchObject([{ ...ofA, id: workflowDraft().projectId }, { id: 'b' }]);
  expect(project('b')?.sourceYoutubeId).toBeUndefined();
  expect(text('#workflow-original-help')).toBe('연결됨 · <img onerror=x>');
  // Had the title been parsed as HTML, there would be an element with this attribute.
  expect(document.querySelector('[onerror]')).toBeNull();
});

test('a link that is applied while a kept file is copied stays the draft’s video', async () => {
  const { host, services, press } = openWorkflow('shorts-create', { draft: onA, projects: [original('b')] });
  // Picks video B before the copy is handed back. Whoever waits for the copy must compare the
  // draft again after the wait, or it would link a copy for video A to a draft that is on B.
  host.saveProjectWithVideo = async project => {
    services.workflowPickSource({ id: VIDEO_B });
    return project;
  };
  await press('#workflow-original-select');
  await press('[data-workflow-original="b"]');
  expect(workflowDraft()).toMatchObject({ id: VIDEO_B, projectId: '' });
});

test('a sheet or a page that was opened while an original was stored stays open', async () => {
  const { host, press, text } = openWorkflow('shorts-create', { draft: onA, projects: [original('b')] });
  // Closes the sheet that started the storing and opens a new one before the save. Code that
  // closes "the sheet" after its wait would hit the new one.
  const openMeanwhile = async (project: Project) => {
    host.closeSheet();
    await press('#workflow-original-select');
    return host.saveProject(project);
  };
  host.importPickedFile = (_, complete) => openMeanwhile(complete(original('picked')));
  host.saveProjectWithVideo = openMeanwhile;
  // Both ways to an original are tried, a picked file and a copy of a kept one, because each waits
  // on a different host method.
  for (const choice of [action('workflow-original-file'), '[data-workflow-original="b"]']) {
    await press('#workflow-original-select');
    await press(choice);
    expect(partOf<HTMLDialogElement>(document, 'dialog').open).toBe(true);
    expect(text('#workflow-original-help')).toContain('연결됨');
  }

  // The same for a page: the user has gone to the templates by the time the file is stored. The
  // original is linked all the same, but the route must not jump back.
  host.importPickedFile = async (_, complete) => {
    host.closeSheet();
    host.navigate('templates');
    return host.saveProject(complete(original('late')));
  };
  await press(action('workflow-original-file'));
  expect([host.route(), workflowDraft().projectId]).toEqual(['templates', 'late']);
});

test('while a new original is stored, no field takes a text for the former one, also on another page', async () => {
  // Headline and draft agree at the start, so a text that slips through to the former original
  // shows up as a difference in the last check.
  const former = original('a', { ...ofA, headline: 'A 제목', outputLanguage: 'original' });
  const draft = { ...onA, headline: 'A 제목' };
  const { host, press, enter, project } = openWorkflow('shorts-create', { draft, projects: [former, original('b')] });
  const fields = ['#workflow-headline', '#workflow-caption', '#workflow-output-language'];
  // Looks the fields up at each call, because navigating can put other elements in their place.
  const resting = () => fields.map(field => partOf<HTMLInputElement>(document, field).disabled);
  // Stands for the storing itself: the fields must be disabled from its start and stay so when the
  // page is left and opened again. The polling gives each page time to be drawn.
  const store = async (stored: Project | undefined) => {
    host.closeSheet();
    expect(resting()).toEqual([true, true, true]);
    for (const route of ['home', 'shorts-create'] as const) {
      host.navigate(route);
      await expect.poll(resting).toEqual([true, true, true]);
    }
    // Without a project it returns undefined, which is how an import that came to nothing looks to
    // the caller.
    return stored && host.saveProject(stored);
  };
  // The fields must be free again after each storing, whether it brought a project or not.
  const connect = async (choice: string) => {
    await press('#workflow-original-select');
    await press(choice);
    expect(resting()).toEqual([false, false, false]);
  };

  // complete is run, but its result is thrown away by "&& undefined". The draft must then go back
  // to project 'a' with its headline.
  host.importPickedFile = (_, complete) => store(complete(original('refused')) && undefined);
  await connect(action('workflow-original-file'));
  expect(workflowDraft()).toMatchObject({ projectId: 'a', headline: 'A 제목' });
  host.importPickedFile = (_, complete) => store(complete(original('picked')));
  await connect(action('workflow-original-file'));
  await enter('#workflow-headline', '새 제목');
  // store can return undefined by its type, so the copy itself is the fallback that keeps the
  // promised result a project.
  host.saveProjectWithVideo = async copy => (await store(copy)) ?? copy;
  await connect('[data-workflow-original="b"]');
  // The draft has moved on to the copy of 'b' by now, yet the headline typed for 'picked' still
  // has to reach that project.
  await expect.poll(() => project('picked')?.headline).toBe('새 제목');
  // Neither the refused import, nor the typed headline, nor the later copy may have touched the
  // first original.
  expect(project('a')).toEqual(former);
});

test('the fields of another video that is chosen while an original is stored don’t wait for that', async () => {
  const projects = [original('a', ofA), original('b', { sourceYoutubeId: VIDEO_B })];
  const { host, services, press, enter, project } = openWorkflow('shorts-create', { draft: onA, projects });
  host.importPickedFile = async (_, complete) => {
    // complete runs before the switch to video B, so this file was prepared for video A.
    const file = complete(original('picked'));
    const field = () => partOf<HTMLTextAreaElement>(document, '#workflow-headline');
    expect(field().disabled).toBe(true);
    services.workflowPickSource({ id: VIDEO_B });
    // Video B has its own original 'b'. Its fields are usable at once, although the file for A is
    // still being stored.
    await expect.poll(() => [workflowDraft().projectId, field().disabled]).toEqual(['b', false]);
    await enter('#workflow-headline', 'B 제목');
    // Saving now finishes the older import. It must not take the draft away from 'b', nor carry
    // the headline of B into 'picked'.
    return host.saveProject(file);
  };
  await press('#workflow-original-select');
  await press(action('workflow-original-file'));
  expect(workflowDraft()).toMatchObject({ projectId: 'b', headline: 'B 제목' });
  expect(project('picked')?.headline).not.toBe('B 제목');
});

test('what is typed while the first original is stored belongs to that', async () => {
  // The draft is empty here, so there is no former original that a text could reach by mistake,
  // and the fields can stay open during the storing.
  const { host, press, enter, project } = openWorkflow('shorts-create');
  host.importPickedFile = async (_, complete) => {
    const file = complete(original('first'));
    // Waiting for a frame gives a redraw the chance to disable the field; without it the check
    // could pass too early.
    await new Promise(requestAnimationFrame);
    expect(partOf<HTMLTextAreaElement>(document, '#workflow-headline').disabled).toBe(false);
    await enter('#workflow-headline', '첫 제목');
    return host.saveProject(file);
  };
  await press('#workflow-original-select');
  await press(action('workflow-original-file'));
  // The headline was typed after complete had built the project, so it has to be added to the
  // stored one afterwards.
  await expect.poll(() => project('first')?.headline).toBe('첫 제목');
});

test('a saved link starts with its template, and with its original unless another link was quicker', async () => {
  // The first link brings a template and a caption of its own, the second neither, so leftovers of
  // the first would show in the draft.
  const library = libraryOf(link(VIDEO_A, { templateId: 'ticket', caption: '메모' }), link(VIDEO_B));
  const projects = [original('a', { ...ofA, headline: '원본 제목', caption: '원본 자막' })];
  const { host, services, enter } = openWorkflow('home', { projects, rooms: { library } });
  // Both are started without waiting in between. The later request, for video B, has to win
  // whichever finishes first, and nothing of 'ticket' or project 'a' may remain.
  await Promise.all([services.prepareSavedShorts(VIDEO_A), services.prepareSavedShorts(VIDEO_B)]);
  expect(workflowDraft()).toMatchObject({ id: VIDEO_B, projectId: '', style: 'layout-dark' });

  // Types a caption while the video is being read, after the saved link was chosen and before its
  // original is linked.
  host.readVideo = async () => {
    await enter('#workflow-caption', '그새 쓴 자막');
    return videoFile();
  };
  await services.prepareSavedShorts(VIDEO_A);
  // Three sources meet: the typed caption beats both '원본 자막' and '메모', the headline comes from the
  // original, and the style is 'layout-dark' rather than the link's 'ticket'.
  expect(workflowDraft()).toMatchObject({
    projectId: 'a',
    style: 'layout-dark',
    headline: '원본 제목',
    caption: '그새 쓴 자막',
  });
  await expect(services.prepareSavedShorts('ccccccccccc')).rejects.toThrow('저장한 영상을 찾지 못했어요.');
});

test('the sheet of saved links finds one by its id, and picks it', async () => {
  const { host, press, enter, text } = openWorkflow('home', {
    rooms: { library: libraryOf(link(VIDEO_A), link(VIDEO_B)) },
  });
  // The sheet is opened directly, without the button that leads to it. The double cast is needed
  // because the host here is the one made for tests.
  workflowSourcesSheet(host as unknown as WorkflowHost);
  // The search lowers the case of query, id and title, so the capitals make no difference.
  await enter('#workflow-source-search', 'BBB');
  expect(text('#workflow-source-results')).toBe(`링크 ${VIDEO_B}`);
  await press('[data-workflow-source]');
  // Picking a link also leaves 'home' for the page where the short is made.
  expect([workflowDraft().id, host.route()]).toEqual([VIDEO_B, 'shorts-create']);
});

test('a shared video opens with its own title, not with the texts of the last original', async () => {
  const shared = original('shared', { headline: '공유 영상' });
  const projects = [original('a', { ...ofA, headline: 'A 제목' }), shared];
  // The draft still holds the headline of 'a'. Linking the shared project must not write that text
  // into it.
  const { services, project } = openWorkflow('home', { draft: { ...onA, headline: 'A 제목' }, projects });
  expect(await services.openSharedVideo(shared, videoFile())).toBe(true);
  expect([workflowDraft().projectId, project('shared')?.headline]).toEqual(['shared', '공유 영상']);
});

test('a shared video waits while work on the page would end with it', async () => {
  // Aborting it removes the listener below, which plays the part of work that is still running on
  // the page.
  const work = new AbortController();
  const asked = Promise.withResolvers<() => void>();
  window.addEventListener(
    'page-leave',
    event => {
      // preventDefault holds the leaving back; event.detail is the function that goes on with it,
      // kept here to be called later.
      event.preventDefault();
      asked.resolve(event.detail);
    },
    { signal: work.signal },
  );
  const { host, services } = openWorkflow('ranking-shorts', { draft: onA, projects: [original('shared')] });
  const opening = services.openSharedVideo(original('shared'), videoFile());
  const leave = await asked.promise;
  // While the question is open nothing has moved: neither the draft, nor the route, nor the
  // editor.
  expect([workflowDraft().id, host.route()]).toEqual([VIDEO_A, 'ranking-shorts']);
  expect(host.launchEditor).not.toHaveBeenCalled();
  // The listener goes before leave() is called, so a further page-leave event would not be held
  // back again.
  work.abort();
  leave();
  expect(await opening).toBe(true);
  expect([workflowDraft().projectId, host.route()]).toEqual(['shared', 'shorts-create']);
});

test('a template reaches saved link, draft and original; a former name is refused', async () => {
  const library = libraryOf(link(VIDEO_A));
  // The emphasis colour belongs to the change as well: going from 'layout-dark' to 'ticket' has to
  // turn #ffb397 into #974725, while the user's own headline stays.
  const inDark = { style: 'layout-dark', captionEmphasisColor: '#ffb397' };
  const projects = [original('a', { ...ofA, ...inDark, headline: '내가 쓴 제목' })];
  const { services, press, project } = openWorkflow('template-select', { draft: onA, projects, rooms: { library } });
  await press('[data-workflow-template-set="ticket"]');
  expect(library.setSourceTemplate).toHaveBeenCalledWith(VIDEO_A, 'ticket');
  const inTicket = { style: 'ticket', captionEmphasisColor: '#974725' };
  expect(project('a')).toMatchObject({ ...inTicket, headline: '내가 쓴 제목' });
  // A draft that already holds 'impact' is still understood when the editor opens, but the name
  // can't be applied anew.
  await expect(services.applyWorkflowTemplate('impact')).rejects.toThrow('템플릿을 확인해주세요.');

  // The draft was opened without a headline, and launching the editor must not overwrite the
  // original's with nothing.
  await press('#workflow-ready-edit');
  expect(project('a')?.headline).toBe('내가 쓴 제목');
});

test('a file without a video of the site is named where a template would change it, until it is deleted', async () => {
  const projects = [original('a'), original('b')];
  const { host, press, text } = openWorkflow('home', { projects });
  await press('#workflow-original-select');
  await press('[data-workflow-original="a"]');
  // Looking for another one changes nothing yet.
  await press('#workflow-original-select');
  // The file has no video, so its own title stands in the draft and tells on the template step
  // which work would change.
  host.navigate('template-select');
  expect([text('#flow-step-3 .hint'), workflowDraft().title]).toEqual(['적용 영상: 원본 a', '원본 a']);

  await press('[data-flow-jump="4"]');
  await press('#workflow-original-select');
  await press(action('workflow-original-file'));
  // The empty sourceYoutubeTitle shows that the title '원본 a' in the draft, which came from a file,
  // wasn't passed on as the title of a video.
  expect(host.projects()[0]).toMatchObject({ title: '고른 파일', sourceYoutubeTitle: '' });
  // The title came from the file, so it goes along with the link to it.
  forgetProject(workflowDraft().projectId);
  expect(workflowDraft()).toMatchObject({ projectId: '', title: '' });
});

test('a channel’s design reaches the original, and choosing none only forgets the channel', async () => {
  const channel = {
    id: 'c',
    name: '느린 부엌',
    style: 'frame',
    emphasisColor: '#112233',
    archivedAt: 0,
  } as CreatorChannel;
  // A second channel that differs by being archived; the select must leave it out.
  const channels = [channel, { ...channel, id: 'old', archivedAt: 1 }];
  const creator = { readCreatorData: () => ({ version: 1 as const, channels, posts: [], metrics: [] }) };
  const setting = { draft: onA, projects: [original('a', ofA)], rooms: { creator } };
  const { enter, project } = openWorkflow('shorts-create', setting);
  // One option for choosing the design by hand and one for channel 'c'.
  expect(document.querySelectorAll('#workflow-creator-channel option')).toHaveLength(2);
  // The third argument sends the kind of event that the select's row listens to; a text field's
  // row listens to inputs instead.
  await enter('#workflow-creator-channel', 'c', 'changes');
  expect(project('a')).toMatchObject({ style: 'frame', channelName: '느린 부엌', creatorChannelId: 'c' });
  await enter('#workflow-creator-channel', '', 'changes');
  // The style 'frame' stays although the channel that gave it is gone from the draft.
  expect(workflowDraft()).toMatchObject({ style: 'frame', creatorChannelId: '' });
});

test('a new video has the design that its channel has by now, unless a template was chosen for it', async () => {
  const channel = {
    id: 'c',
    name: '느린 부엌',
    style: 'frame',
    emphasisColor: '#112233',
    archivedAt: 0,
  } as CreatorChannel;
  // Returns the same channel object at each reading, so changing that object below acts like an
  // edit in the channel settings.
  const creator = { readCreatorData: () => ({ version: 1 as const, channels: [channel], posts: [], metrics: [] }) };
  const library = { savedSources: () => [{ id: VIDEO_B, title: '링크', url: '', createdAt: 1 }] };
  const { enter, press, host, services } = openWorkflow('shorts-create', { rooms: { creator, library } });
  // Stands in for the import: it gives the new project the channel's design, with the style it was
  // handed, before complete finishes it. The random id makes each import a project of its own.
  host.importPickedFile = async (style, complete) => {
    const file = applyNewProjectChannel(original(crypto.randomUUID()), channel, style);
    return host.saveProject(complete(file));
  };
  const connect = async () => {
    host.navigate('shorts-create');
    await press('#workflow-original-select');
    await press(action('workflow-original-file'));
    // The newest project stands first.
    return host.projects()[0];
  };
  await enter('#workflow-creator-channel', 'c', 'changes');
  expect(await connect()).toMatchObject({ style: 'frame', captionEmphasisColor: '#112233' });
  // The channel changes after it was chosen. The next file must take the design from the channel
  // and not from what the draft remembers.
  Object.assign(channel, { style: 'ticket', emphasisColor: '#445566' });
  const changed = { style: 'ticket', captionEmphasisColor: '#445566' };
  expect(await connect()).toMatchObject(changed);
  host.navigate('template-select');
  // A template chosen by hand replaces the channel's style but leaves its emphasis colour,
  // #445566, in force.
  await press('[data-workflow-template-set="layout-paper"]');
  expect(await connect()).toMatchObject({ ...changed, style: 'layout-paper' });
  // To practise is to see the template of step 4.
  Object.assign(host, { newProject: () => applyNewProjectChannel(original('practice'), channel) });
  await press(action('workflow-sample'));
  expect(host.launchEditor.mock.lastCall).toMatchObject([{ ...changed, style: 'layout-paper' }]);
  // The choice of 'layout-paper' counted for the file before; this one follows the channel again.
  expect(await connect()).toMatchObject(changed);
  // Step 4 shows it before the file is there.
  Object.assign(channel, { style: 'frame' });
  // The saved link names no template of its own, so the channel's present style shows in the draft
  // without an original being linked.
  await services.prepareSavedShorts(VIDEO_B);
  expect(workflowDraft().style).toBe('frame');
});

test('a template that was chosen before the update goes before that of the channel', async () => {
  const channels = [{ id: 'c', style: 'frame', archivedAt: 0 } as CreatorChannel];
  const creator = { readCreatorData: () => ({ version: 1 as const, channels, posts: [], metrics: [] }) };
  // The draft has a style that differs from its channel's 'frame', and no further sign of who
  // chose it. In that case the style in the draft has to be respected.
  const draft = { creatorChannelId: 'c', style: 'ticket' };
  const { enter, press } = openWorkflow('shorts-create', { draft, rooms: { creator } });
  await enter('#workflow-url', `youtu.be/${VIDEO_A}`);
  await press(action('workflow-confirm-link'));
  expect(workflowDraft()).toMatchObject({ id: VIDEO_A, style: 'ticket' });
});

test('a song is hinted at; its phrase keeps the cards and its length drops them, also in quick presses', async () => {
  const projects = [original('a', { ...ofA, sourceYoutubeTitle: '봄날 Official MV', musicTargetDuration: 51 })];
  const { host, press, enter, project, toasts, text } = openWorkflow('shorts-create', { draft: onA, projects });
  await press(action('workflow-accept-music-mode'));
  // The cards are put in after the music mode was accepted, because a change of the kind drops
  // them.
  host.saveProject({ ...original('a'), ...project('a'), ...cards });
  await press('[data-workflow-music-phrase="custom"]');
  // Two spaces in the phrase: the label must show one. This goes in as typing, so the button has
  // to follow before the change is final.
  await enter('#workflow-music-custom-phrase', '애절한  구절');
  expect(text('#workflow-waveform-recommend')).toBe('🎵 애절한 구절(51초) 최대 5개 생성');
  await enter('#workflow-music-custom-phrase', '애절한  구절', 'changes');
  expect(project('a')).toMatchObject({ ...cards, musicCustomPhrase: '애절한 구절' });

  // The presses start without waiting for each other. If each worked from the 51 seconds it found,
  // the length would end at 53; the toast below expects 56, so the steps must add up.
  await Promise.all([1, 2, 3].map(() => press('[data-workflow-music-len-step="2"]')));
  await press('[data-workflow-music-preroll="0"]');
  // The preroll is at 0 already, so half a second less must leave it at 0.
  await press('[data-workflow-music-pre-step="-0.5"]');
  expect(toasts.at(-1)).toBe('🎛️ 애절한 구절 56초 · 프리롤 0초(바로 후렴)로 설정했어요.');
  expect(project('a')?.recommendations).toBeUndefined();
});

test('the rights panel changes draft and original, and shows the original’s own commentary', async () => {
  // The note in the draft comes from another video, and the original has none. The panel must go
  // by the original.
  const draft = { ...onA, reinterpretationNote: '다른 영상의 해설', showReinterpretation: true };
  const { press, project, text, toasts } = openWorkflow('shorts-create', { draft, projects: [original('a', ofA)] });
  await press('[data-workflow-scale="1.08"]');
  expect(toasts).toEqual(['영상 배율을 108%로 설정했어요.']);
  expect(text('.rights')).not.toContain('다른 영상의 해설');
  // 'script' is pressed twice, which is why its counter ends at 2 and the one for 'reinterp' at 1.
  for (const word of ['bgm', 'reinterp', 'script', 'script']) await press(action(`workflow-monetize-${word}`));
  const { headline, reinterpretationNote, bgm } = workflowDraft();
  expect(project('a')).toMatchObject({ headline, reinterpretationNote, bgm, videoScale: 1.08, autoSubtitles: true });
  expect(workflowDraft()).toMatchObject({ _scriptCycle: 2, _reinterpCycle: 1, bgm: { preset: 'warm-lofi' } });
  // The counters belong to the draft and must not be written into the project.
  expect(project('a')).not.toHaveProperty('_scriptCycle');
});

test('while another window edits the original nothing changes; a full store costs only the original’s half', async () => {
  const a = original('a', ofA);
  const { host, press, project, toasts } = openWorkflow('shorts-create', { draft: onA, projects: [a] });
  // Holding the lock named after project 'a' makes this test look like another window that is
  // editing it.
  await navigator.locks.request('kovimbra-editor-a', async () => {
    for (const button of ['[data-workflow-scale="1.15"]', '[data-workflow-rec-kind="music"]', '#workflow-ready-edit']) {
      await press(button);
      // pop takes each refusal out, so the exact list of toasts further down starts empty.
      expect(toasts.pop()).toContain('다른 창에서 편집하고 있는 작업이에요.');
    }
  });
  // The draft must be untouched too; otherwise it would show choices that the original never got.
  expect([project('a'), workflowDraft().videoScale, workflowDraft().recommendKind]).toEqual([a, undefined, undefined]);

  // The lock is free from here on; what fails now is the saving itself.
  host.saveProject = () => {
    throw new Error('기기 저장 공간이 부족해요.');
  };
  await press('[data-workflow-rec-kind="music"]');
  await press('[data-workflow-scale="1.15"]');
  expect(toasts).toEqual(['🎵 킬링파트 추천 모드로 설정했어요.', '기기 저장 공간이 부족해요.']);
  // Both choices stay in the draft although the original can't be saved.
  expect(workflowDraft()).toMatchObject({ recommendKind: 'music', videoScale: 1.15 });
});

test('a player keeps its video through a render, and holds none beneath the editor', async () => {
  const { press } = openWorkflow('shorts-create', { projects: [original('a')] });
  await press('#workflow-original-select');
  await press('[data-workflow-original="a"]');
  const player = partOf<HTMLVideoElement>(document, 'video');
  // Remembered now, since the address is taken from the player while the editor covers it.
  const { src } = player;
  await press('[data-workflow-rec-kind="music"]');
  const editor = partOf<HTMLDialogElement>(document, '#editor');
  editor.show();
  // The release follows the opening of the dialog with some delay, hence the polling.
  await expect.poll(() => player.src).toBe('');
  editor.close();
  // isConnected makes sure that it is the same element; a new player with the same address would
  // not do.
  await expect.poll(() => player.isConnected && player.src).toBe(src);
});

test('a full store confirms nothing', async () => {
  const { press, toasts, enter, host } = openWorkflow('templates', { draft: onA });
  // Mocked on the prototype, so writes to localStorage and sessionStorage both fail. It is undone
  // below even if an expectation fails.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  onTestFinished(() => full.mockRestore());
  await press('[data-template-favorite="ticket"]');
  // The favourite has a message of its own. Taking it out keeps it from the count at the end.
  expect(toasts.pop()).toBe('즐겨찾기를 저장하지 못했어요.');
  expect(document.querySelector('[data-template-favorite="ticket"]')?.ariaPressed).toBe('false');
  host.navigate('template-select');
  await press('[data-workflow-template-set="ticket"]');
  // The page must not move on as though the template had been taken.
  expect(host.route()).toBe('template-select');
  host.navigate('shorts-create');
  for (const button of ['[data-workflow-rec-kind="music"]', action('workflow-confirm-link')]) await press(button);
  host.navigate('channel-connect');
  await press(action('workflow-restore-yt-channels'));
  await enter('#workflow-channel-handle', '@me');
  await press(action('workflow-save-channel'));
  // One each for the template, the music mode, the link, the restored channels and the saved
  // channel. A sixth toast would be a confirmation of something that was not stored.
  expect(toasts).toHaveLength(5);
  for (const toast of toasts) expect(toast).toMatch(/^기기 저장 공간이 부족/);
});
