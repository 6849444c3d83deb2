import { expect, test } from 'vitest';
import { splitKeyValue } from './keyValue';

test.each([
  ['URL=a=b', 'URL', 'a=b'],
  ['EMPTY=', 'EMPTY', ''],
  ['BARE', 'BARE', ''],
  ['=odd=1', '=odd=1', ''],
])('%s has the key %j and the value %j', (entry, key, value) => {
  expect(splitKeyValue(entry)).toEqual({ key, value });
});
