/*
 * Checks how the edited value and its saved copy move on when the source gives a new reply and
 * when a save is answered. Vue runs the watcher later, so the first test waits a tick before it
 * compares.
 */
import { expect, test } from 'vitest';
import { nextTick, shallowRef } from 'vue';
import { useSavedValue } from './useSavedValue';

test('edits never reach the reply, and every new reply replaces them', async () => {
  const reply = shallowRef({ rows: [{ key: 'A' }] });
  const { edited, dirty } = useSavedValue(
    () => reply.value,
    ({ rows }) => rows,
  );
  edited.value[0]!.key = 'B';
  expect([dirty.value, reply.value.rows]).toEqual([true, [{ key: 'A' }]]);

  // Equal content in a new object still triggers the watcher, and that overwrites 'B'.
  reply.value = { rows: [{ key: 'A' }] };
  await nextTick();
  expect([dirty.value, edited.value]).toEqual([false, [{ key: 'A' }]]);
});

test.each([
  { typed: 'sent', stored: undefined, shown: 'sent', saved: 'sent' },
  { typed: 'sent', stored: '', shown: '', saved: '' },
  { typed: 'sent and more', stored: undefined, shown: 'sent and more', saved: 'sent' },
  { typed: 'sent and more', stored: 'stored', shown: 'sent and more', saved: 'stored' },
])(
  'with $typed in the field, a reply with $stored leaves $shown',
  async ({ typed, stored, shown, saved }) => {
    const { edited, dirty, save } = useSavedValue(() => 'read', String);
    edited.value = 'sent';
    const saving = save(
      async () => stored,
      (reply) => reply,
    );
    // `save` has already taken 'sent' as its text, so what is typed here counts as a later edit.
    edited.value = typed;
    await saving;
    expect([edited.value, dirty.value]).toEqual([shown, shown !== saved]);
    // Dirty turns false just when the field equals the saved copy, so this shows which text the
    // save recorded.
    edited.value = saved;
    expect(dirty.value).toBe(false);
  },
);
