interface Part<Entry> {
  entries?: Entry[] | null;
  /** How many the whole list has. */
  total?: number;
}

/** The whole of a list that a service gives out in pages. `read` gets the page, from 1, and how many entries came before. */
export async function readAllPages<Entry>(
  read: (page: number, offset: number) => Promise<Part<Entry>>,
): Promise<Entry[]> {
  const all: Entry[] = [];
  for (let page = 1; ; page++) {
    const { entries, total = 0 } = await read(page, all.length);
    all.push(...(entries ?? []));
    if (!entries?.length || all.length >= total) return all;
  }
}
