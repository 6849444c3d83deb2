/*
 * Answers the snapshot routes of virtual instances from the instance's own list. Listing replies
 * at once. Creating, restoring and deleting first check the names, then hand the change to
 * `taskReply` as its callback, so a refused request starts no task and leaves the list alone.
 */
import { good, Refusal, type Call, type Family } from '../routes';
import { timeText } from './host';
import { taskReply } from './task';

export const virtSnapshots: Family = (peer) => {
  const { answer, virt } = peer;
  let unnamed = 0;

  // Returns the instance rather than the snapshot, since restore and delete both change the
  // instance.
  function existing({ name, snapshot }: Call['params']) {
    const instance = virt.get(name);
    if (!instance.snapshots.some((one) => one.name === snapshot)) throw new Refusal('快照不存在', 404);
    return instance;
  }

  answer('GET /virt/instances/:name/snapshots', ({ params }) =>
    good({ snapshots: virt.get(params.name).snapshots }),
  );

  answer('POST /virt/instances/:name/snapshots', ({ params, body }) => {
    const { snapshots } = virt.get(params.name);
    // One counter serves all instances of the peer and moves only for requests without a name:
    // `snap0`, then `snap1`.
    const name = body.name ?? `snap${unnamed++}`;
    if (snapshots.some((one) => one.name === name)) throw new Refusal(`快照已存在: ${name}`, 409);
    return taskReply(peer, 'virt-snapshot', () =>
      snapshots.push({ name, created_at: timeText(), size_bytes: 734 * 2 ** 20 }),
    );
  });

  answer('POST /virt/instances/:name/snapshots/:snapshot/restore', ({ params }) => {
    const instance = existing(params);
    return taskReply(peer, 'virt-snapshot-restore', () => (instance.last_used_at = timeText()));
  });

  answer('DELETE /virt/instances/:name/snapshots/:snapshot', ({ params }) => {
    const instance = existing(params);
    return taskReply(peer, 'virt-snapshot-delete', () => {
      instance.snapshots = instance.snapshots.filter(({ name }) => name !== params.snapshot);
    });
  });
};
