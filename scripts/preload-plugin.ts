/*
 * Adds link tags to the built page, so that the browser fetches the home page's chunks and styles
 * while the shell is still loading. The handler finds home's chunk, gathers what it imports, takes
 * away what the shell brings itself, and turns the rest into tags.
 */
import type { HtmlTagDescriptor, Plugin, Rolldown } from 'vite';

/** What paints the home page. The shell would ask for it only once it runs itself. */
const HOME = '/src/workflow/room.ts';

/** Lets the start page ask for home's code together with its own. */
export function preloadPlugin(): Plugin {
  return {
    name: 'preload-home',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {}, chunk: shell }) {
        const chunks = new Map(Object.values(bundle).map(part => [part.fileName, part]));
        const home = Object.values(bundle).find(part => part.type === 'chunk' && part.facadeModuleId?.endsWith(HOME));
        // Stops the build if home's module moves or is merged into another chunk, as the preload
        // would otherwise vanish unnoticed.
        if (!home || !shell) throw new Error(`${HOME} has no chunk of its own.`);
        const needed = new Set([home.fileName]);
        // A Set's loop also visits names added while it runs, so this follows imports of imports;
        // names already present are not added again, which ends cycles.
        for (const name of needed) for (const imported of importsOf(chunks.get(name))) needed.add(imported);
        for (const name of [shell.fileName, ...shell.imports]) needed.delete(name);
        return [...needed].flatMap(name => tagsFor(chunks.get(name)));
      },
    },
  };
}

type Part = Rolldown.OutputBundle[string] | undefined;

const importsOf = (part: Part) => (part?.type === 'chunk' ? part.imports : []);

/**
 * A chunk gives one preload link and a stylesheet link for each CSS file it imports; anything else
 * gives none.
 */
function tagsFor(part: Part): HtmlTagDescriptor[] {
  if (part?.type !== 'chunk') return [];
  const link = (rel: string, fileName: string): HtmlTagDescriptor => ({
    tag: 'link',
    attrs: { rel, crossorigin: true, href: `./${fileName}` },
    injectTo: 'head',
  });
  const styles = [...(part.viteMetadata?.importedCss ?? [])];
  return [link('modulepreload', part.fileName), ...styles.map(name => link('stylesheet', name))];
}
