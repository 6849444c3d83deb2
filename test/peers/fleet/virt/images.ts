import { createHash } from 'node:crypto';
import { good, Refusal, type Family } from '../routes';
import { isMachine, timeText, type CachedImage, type VirtHost } from './host';

export function cacheImage(virt: VirtHost, image: Pick<CachedImage, 'os' | 'release' | 'variant' | 'type'>) {
  const fingerprint = createHash('sha256').update(JSON.stringify(image)).digest('hex');
  if (virt.images.some((cached) => cached.fingerprint === fingerprint)) return;
  virt.images.push({
    ...image,
    fingerprint,
    description: `${image.os} ${image.release} amd64 (${image.variant})`,
    architecture: 'x86_64',
    size_bytes: (isMachine(image) ? 412 : 126) * 2 ** 20,
    uploaded_at: timeText(),
  });
}

export const virtImages: Family = ({ answer, virt }) => {
  answer('GET /virt/images', () => good({ images: virt.images }));

  answer('DELETE /virt/images/:fingerprint', ({ params }) => {
    const index = virt.images.findIndex(({ fingerprint }) => fingerprint === params.fingerprint);
    if (index < 0) throw new Refusal('镜像不存在', 404);
    virt.images.splice(index, 1);
    return good();
  });
};
