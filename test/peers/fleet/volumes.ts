/*
 * Keeps a list of volumes in memory and lists, adds and removes them at once, without tasks. The
 * list is made when `volumeRoutes` is called, so peers share nothing.
 */
import { good, Refusal, type Family } from './routes';

const newVolume = (name: string, refCount = 0, size = 0) => ({
  name,
  driver: 'local',
  mountpoint: `/var/lib/docker/volumes/${name}/_data`,
  refCount,
  size,
  createdAt: new Date().toISOString(),
});

/** The console's containers mount folders, not volumes: those in use here belong to somebody else's. */
export const volumeRoutes: Family = ({ answer }) => {
  let volumes = [newVolume('shared-uploads', 2, 1.5 * 2 ** 30), newVolume('build-cache', -1, -1)];

  answer('GET /volumes', () => good({ volumes }));

  answer('POST /volumes', ({ body: { name } }) => {
    if (volumes.some((volume) => volume.name === name)) throw new Refusal(`存储卷已存在: ${name}`, 409);
    volumes.push(newVolume(name));
    return good();
  });

  answer('DELETE /volumes/:name', ({ params, query }) => {
    const volume = volumes.find(({ name }) => name === params.name);
    if (!volume) throw new Refusal('存储卷不存在', 404);
    // Only a count above 0 blocks: `shared-uploads` with 2 needs `force=true`, `build-cache` with
    // -1 goes without.
    if (volume.refCount > 0 && query.get('force') !== 'true') throw new Refusal('存储卷正在使用中', 409);
    volumes = volumes.filter((other) => other !== volume);
    return good();
  });
};
