/*
 * Runs the upload list of each store against stubbed size lookups and checks which files stay,
 * with which sizes, and what the user is told. A drop is faked as objects that carry only a name,
 * which the stubbed `getDroppedPath` hands back as the path.
 */
import { flushPromises } from '@vue/test-utils';
import { afterEach, expect, test, vi } from 'vitest';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { S3_STORE, SFTP_STORE, WEBDAV_STORE } from '../stores';
import { useUploadList } from './useUploadList';

vi.mock('element-plus');

const GB = 1024 ** 3;
/**
 * A file of exactly the limit and one a byte above it pin the comparison: only the second is
 * refused.
 */
const SIZES: Record<string, number> = { '/full': GB, 'C:\\films\\over': GB + 1, '/huge': 5 * GB };

async function statFile(path: string) {
  // /gone is not in `SIZES`, so its lookup fails and it stays listed with size 0.
  if (!(path in SIZES)) throw new Error('ENOENT');
  return { size: SIZES[path]! };
}
stubApi({
  s3StatFile: statFile,
  sftpStatFile: statFile,
  webdavStatFile: statFile,
  getDroppedPath: (file) => (file as File).name,
  // With an empty message, the list has to fall back on its own text.
  s3SelectFolder: () => Promise.reject(new Error('')),
});
const dropOf = (...paths: string[]) =>
  ({ files: paths.map((name) => ({ name })) }) as unknown as DataTransfer;

const errors = vi.spyOn(toast, 'error');
const warnings = vi.spyOn(toast, 'warning');
afterEach(() => void vi.clearAllMocks());

/**
 * One drop is looked up as one batch, so both refused files share a single toast.
 */
const CAPPED = [{ full: GB, gone: 0 }, [['over、huge 超过 1GB 限制，已拒绝上传']]] as const;

test.each([
  ['S3', S3_STORE, ...CAPPED],
  ['WebDAV', WEBDAV_STORE, ...CAPPED],
  ['SFTP', SFTP_STORE, { full: GB, over: GB + 1, gone: 0, huge: 5 * GB }, []],
])('%s lists each path once, within its limit', async (_, store, sizes, toasts) => {
  const list = useUploadList(store);
  list.drop(dropOf('/full', '/full', '', 'C:\\films\\over', '/gone', '/huge'));
  list.drop(dropOf('/full'));
  await flushPromises();
  expect(list.items.value.map(({ name, size }) => [name, size])).toEqual(Object.entries(sizes));
  expect(errors.mock.calls).toEqual(toasts);
});

test('a drop without paths warns, and a failed dialog shows until something is added', async () => {
  const list = useUploadList(S3_STORE);
  await list.pickFolder();
  list.drop(dropOf(''));
  expect(warnings).toHaveBeenCalledWith('拖拽文件无法获取路径，请使用"选择文件"按钮');
  expect([list.items.value, list.error.value]).toEqual([[], '选择文件夹失败']);
  // The error goes at once, before the size of the new file is known.
  list.drop(dropOf('/full'));
  expect(list.error.value).toBe('');
});
