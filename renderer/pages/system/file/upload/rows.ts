import { shallowReactive } from 'vue';
import type { FileTarget } from '../api';
import { parentFolder, withLeadingSlash } from '../entries';
import type { LocalFile } from './gather';

export type DuplicateAction = 'overwrite' | 'skip';

export interface UploadRow extends LocalFile {
  id: number;
  /** Where on the node the file goes. */
  target: FileTarget;
  status: 'pending' | 'uploading' | 'completed' | 'error' | 'skipped';
  /** Undefined until a check has had a result. */
  isDuplicate?: boolean;
  duplicateAction?: DuplicateAction;
  checkingDuplicate: boolean;
  progressMsg: string;
  /** Why the last transfer failed. */
  error: string;
}

/** Below the root, the agent takes folders without their leading slash. */
function buildFullPath(currentPath: string, relativePath: string): FileTarget {
  const base = withLeadingSlash(currentPath).replace(/\/$/, '');
  return {
    name: relativePath.slice(relativePath.lastIndexOf('/') + 1),
    path: [base, parentFolder(relativePath)].filter(Boolean).join('/'),
  };
}

let lastId = 0;

/** Each row is reactive by itself, so that its progress redraws no other. */
export const createRow = (file: LocalFile, currentPath: string) =>
  shallowReactive<UploadRow>({
    ...file,
    id: ++lastId,
    target: buildFullPath(currentPath, file.relativePath),
    status: 'pending',
    checkingDuplicate: false,
    progressMsg: '',
    error: '',
  });

export const isUndecided = (row: UploadRow) =>
  row.isDuplicate === true && !row.duplicateAction && row.status !== 'completed';
