import { createHash } from 'node:crypto';
import { good, Refusal, type Family } from './routes';

interface Image {
  id: string;
  /** None: a dangling image. */
  tags: string[];
  megabytes: number;
  /** Seconds since 1970. */
  created: number;
}

const REFERENCE = /^[a-z\d][\w./:@-]*$/;

const withTag = (reference: string) => (/:[^/]+$/.test(reference) ? reference : `${reference}:latest`);

/** The id follows from the seed, so that two nodes hold images with the same id. */
function newImage(seed: string, tags = [seed]): Image {
  const digest = createHash('sha256').update(seed).digest();
  const created = Date.UTC(2026, 0, 1) / 1000 + digest.readUInt16BE(2) * 400;
  return { id: `sha256:${digest.toString('hex')}`, tags, megabytes: 20 + digest[0]! * 2, created };
}

/** An image as the list shows it. */
function listed({ id, tags, megabytes, created }: Image, containers: number) {
  const reference = tags[0] ?? '<none>:<none>';
  const colon = reference.lastIndexOf(':');
  const [name, tag] = [reference.slice(0, colon), reference.slice(colon + 1)];
  return { id, name, tag, tags, sizeLabel: `${megabytes} MB`, containers, created };
}

/** The rows of a long list, as an engine has them that does not count an image's containers. */
export const manyImages = (count: number) =>
  Array.from({ length: count }, (_, index) => listed(newImage(`team/service-${index}:1.${index % 7}`), -1));

/** A reference that holds "missing" starts a pull that fails. */
export const imageRoutes: Family = ({ answer, containers, tasks }) => {
  let images = [
    newImage('nginx:latest', ['nginx:latest', 'nginx:1.29', 'nginx:mainline']),
    newImage('alpine:3.22'),
    newImage('dangling', []),
  ];
  const seen = new WeakSet<object>();

  function add(reference: string): void {
    const tag = withTag(reference);
    if (!images.some(({ tags }) => tags.includes(tag))) images.push(newImage(tag));
  }

  /** Creating a container has pulled its image. */
  function current(): Image[] {
    for (const container of containers.all()) {
      if (!seen.has(container)) add(container.settings.image);
      seen.add(container);
    }
    return images;
  }

  const users = ({ tags }: Image) =>
    containers.all().filter(({ settings }) => tags.includes(withTag(settings.image))).length;

  answer('GET /images', () => good({ images: current().map((image) => listed(image, users(image))) }));

  answer('POST /images/pull', ({ body: { ref } }) => {
    if (!REFERENCE.test(ref)) throw new Refusal('镜像引用格式无效', 400);
    const fails = ref.includes('missing') ? `镜像不存在: ${ref}` : undefined;
    return good({ taskId: tasks.start('image-pull', { name: `拉取 ${ref}`, fails, done: () => add(ref) }) });
  });

  answer('POST /images/prune', () => {
    const dangling = images.filter(({ tags }) => !tags.length);
    images = images.filter(({ tags }) => tags.length);
    const freed = dangling.reduce((sum, { megabytes }) => sum + megabytes, 0);
    return good({ count: dangling.length, spaceLabel: `${freed} MB` });
  });

  answer('DELETE /images/:id', ({ params, query }) => {
    const image = current().find(({ id }) => id === params.id);
    if (!image) throw new Refusal('镜像不存在', 404);
    if (query.get('force') !== 'true') {
      if (users(image)) throw new Refusal('镜像正在被容器使用', 409);
      if (image.tags.length > 1) throw new Refusal('镜像有多个标签', 409);
    }
    images = images.filter((other) => other !== image);
    return good();
  });
};
