import { computed, ref, shallowRef, watch } from 'vue';
import { toast } from '@/lib/feedback';
import { findExisting, type FileTarget } from '../api';
import type { NodeFolder } from '../entries';
import { gatherDrop, MAX_TOTAL_FILES, type LocalFile } from './gather';
import { createRow, isUndecided, type DuplicateAction, type UploadRow } from './rows';

const CHECK_BATCH_SIZE = 300;

const targetKey = ({ path, name }: FileTarget) => `${path}/${name}`;

/** The rows that would replace what an earlier row of the list has sent. */
function repeatedRows(rows: UploadRow[]): Set<UploadRow> {
  const firstRows = new Map(rows.toReversed().map((row) => [targetKey(row.target), row]));
  return new Set(rows.filter((row) => firstRows.get(targetKey(row.target)) !== row));
}

export type UploadList = ReturnType<typeof useUploadList>;

/** The files that wait to go into one folder of one node, and which of them would replace a file there. */
export function useUploadList(folder: () => NodeFolder) {
  const fileList = shallowRef<UploadRow[]>([]);
  const autoOverwrite = ref(false);
  const errorMessage = ref('');
  const dupCount = computed(() => fileList.value.filter(isUndecided).length);
  const checks = new Set<Promise<unknown>>();

  const clearList = () => void (fileList.value = []);
  const isListed = (row: UploadRow) => fileList.value.includes(row);

  // Findings and decisions hold only for the folder of their check.
  watch(folder, () => {
    clearList();
    errorMessage.value = '';
  });

  function report(kind: 'error' | 'warning', message: string) {
    errorMessage.value = message;
    toast[kind](message);
  }

  /** Returns whether every row got a result. */
  async function checkDuplicates(rows: UploadRow[]): Promise<boolean> {
    const { nodeId } = folder();
    const repeated = repeatedRows(fileList.value);
    for (const row of rows) row.checkingDuplicate = true;

    for (let start = 0; start < rows.length; start += CHECK_BATCH_SIZE) {
      const batch = rows.slice(start, start + CHECK_BATCH_SIZE);
      const targets = batch.map(({ target }) => target);
      const found = await findExisting(nodeId, targets).catch(() => undefined);
      const existing = found && new Set(found.map(targetKey));
      for (const row of batch) {
        if (existing) row.isDuplicate = existing.has(targetKey(row.target)) || repeated.has(row);
        row.checkingDuplicate = false;
      }
    }
    return rows.every((row) => row.isDuplicate !== undefined);
  }

  function checkInBackground(rows: UploadRow[]) {
    const check = checkDuplicates(rows).then((isComplete) => {
      checks.delete(check);
      if (!isComplete && isListed(rows[0]!)) toast.warning('部分文件重名检测失败，请留意覆盖提示');
    });
    checks.add(check);
  }

  function processFiles(files: LocalFile[]) {
    if (!files.length) return;
    if (files.length > MAX_TOTAL_FILES)
      return report(
        'error',
        `文件数量过多（${files.length}），请压缩后上传（上限 ${MAX_TOTAL_FILES} 个文件）`,
      );

    errorMessage.value = '';
    const rows = files.map((file) => createRow(file, folder().path));
    fileList.value = [...fileList.value, ...rows];
    if (!autoOverwrite.value && folder().nodeId) checkInBackground(rows);
  }

  async function handleDrop(dropped: DataTransfer) {
    const owner = folder();
    const { files, hitLimit, leftOut } = await gatherDrop(dropped);
    if (folder() !== owner) return;
    if (hitLimit) return report('error', `文件数量超过上限 ${MAX_TOTAL_FILES}，请压缩后上传`);
    processFiles(files);
    if (leftOut) toast.warning(`有 ${leftOut} 项层级过深或无法读取，未加入列表`);
  }

  function batchDupAction(action: DuplicateAction) {
    for (const row of fileList.value.filter(isUndecided)) row.duplicateAction = action;
  }

  /** Whether these rows can be sent without replacing a file unasked. If not, the operator is told why. */
  async function approve(rows: UploadRow[]): Promise<boolean> {
    await Promise.all(checks);
    if (!isListed(rows[0]!)) return false;
    if (autoOverwrite.value) return true;

    const unchecked = rows.filter((row) => row.status !== 'completed' && row.isDuplicate === undefined);
    const isComplete = await checkDuplicates(unchecked);
    if (!isListed(rows[0]!)) return false;
    if (isComplete && !rows.some(isUndecided)) return true;
    report(
      'warning',
      isComplete ? '请先处理所有重名文件的覆盖选项' : '重名检测失败，请重试或勾选「自动覆盖」',
    );
    return false;
  }

  return {
    fileList,
    autoOverwrite,
    errorMessage,
    dupCount,
    processFiles,
    handleDrop,
    batchDupAction,
    clearList,
    approve,
    report,
  };
}
