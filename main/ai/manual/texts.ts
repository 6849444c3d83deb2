import { featureDocsDirectory, skillsDirectory } from './directory';

export * from './directory';

/** In the order of their names. */
const files = import.meta.glob<string>('./**/*.md', { query: '?raw', import: 'default', eager: true });

/** Every page of the console is described in a file of its own: features/<document>/<place>-<page>.md. */
const pagesOf = (id: string) =>
  Object.keys(files)
    .filter((path) => path.startsWith(`./features/${id}/`))
    .map((path) => files[path]!.trim());

export const featureDocsContent = new Map(
  featureDocsDirectory.map(({ id, title }) => [id, [`# ${title}`, ...pagesOf(id)].join('\n\n')]),
);

export const skillsContent = new Map(skillsDirectory.map(({ id }) => [id, files[`./skills/${id}.md`]!]));

export const pageNavigation = files['./navigation.md']!;
