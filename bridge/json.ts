/**
 * A long value crosses the bridge as its JSON text, and the window parses it: the copy of so many objects would stall
 * the main process.
 */
export type Json<Value> = string & { value?: Value };

export function valueOf<Value>(json: Json<Value>): Value {
  try {
    return JSON.parse(json) as Value;
  } catch (error) {
    throw new Error('应答不是有效的 JSON', { cause: error });
  }
}

/** A list whose later items, if there are thousands, cross as text. */
export interface LongList<Item> {
  items: Item[];
  more?: Json<Item[]>[];
}

export const allItems = <Item>({ items, more = [] }: LongList<Item>): Item[] =>
  items.concat(...more.map(valueOf));
