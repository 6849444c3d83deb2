import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { gunzipSync, gzipSync } from 'node:zlib';
import { existingIn, placeIn } from '../data-root';
import { Refusal, type Family } from '../routes';
import { timeText, type Instance } from './host';
import { taskReply } from './task';

const FOLDER = 'virt-export';

/** 20250101-120000 */
const stamp = () => timeText().replace(/[-:]/g, '').replace(' ', '-');

function readExport(place: string): Instance {
  try {
    return JSON.parse(gunzipSync(readFileSync(place)).toString());
  } catch {
    throw new Error('不是有效的实例备份');
  }
}

/** An export holds the instance's record, so that it can be imported on any stand-in. */
export const virtExports: Family = (peer) => {
  const { answer, virt, root } = peer;

  answer('POST /virt/instances/:name/export', ({ params }) => {
    const instance = virt.get(params.name);
    if (instance.status !== 'Stopped') throw new Refusal('实例未停止', 409);
    return taskReply(peer, 'virt-export', () => {
      mkdirSync(placeIn(root, FOLDER), { recursive: true });
      const file = placeIn(root, FOLDER, `${instance.name}-${stamp()}.tar.gz`);
      writeFileSync(file, gzipSync(JSON.stringify(instance)));
    });
  });

  answer('POST /virt/import', ({ body }) => {
    const place = existingIn(root, FOLDER, body.file);
    const name = body.name || body.file.replace(/(-\d{8}-\d{6})?\.tar\.gz$/i, '');
    virt.requireFreeName(name);
    const restore = () => virt.add({ ...readExport(place), name, status: 'Stopped' });
    return taskReply(peer, 'virt-import', restore, { name });
  });
};
