import type { Remote } from './useRemote';

/**
 * Returns a function that changes one row of a list without a reload. It finds the row by `key`, which must name the
 * row's owner too: while a request ran, the list may have been reloaded or become another owner's.
 */
export function useRowChange<Row>(
  { data }: Pick<Remote<unknown, Row[]>, 'data'>,
  key: (row: Row) => unknown,
) {
  return (row: Row, changes: Partial<Row>) => {
    data.value = data.value?.map((listed) => (key(listed) === key(row) ? { ...listed, ...changes } : listed));
  };
}
