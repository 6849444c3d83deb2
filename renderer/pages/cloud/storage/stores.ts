import type { CredentialType } from '@/features/credentials/types';
import type { TextQuestion } from '@/lib/feedback';
import type { SizeUnit } from '@/lib/size';
import { s3Requests, sftpRequests, webdavRequests, type StorageRequests } from './api';
import { kindLabel, type StorageEntry } from './entries';

/** All that differs between the pages of the three kinds of storage. */
export interface Store {
  requests: StorageRequests;
  /** For `CredentialPicker`. */
  picker: {
    type: CredentialType | CredentialType[];
    placeholder: string;
    takeOnly?: boolean;
    quiet?: boolean;
  };
  noCredential: string;
  /** The server sends a page at a time; or the page searches and pages the whole folder; or it shows it whole. */
  paging: 'server' | 'local' | 'none';
  listFailed: string;
  /** A failed reload empties the table. */
  clearOnFailure?: boolean;
  showsMode?: boolean;
  largestUnit: SizeUnit;
  nameWidth: number;
  actionsWidth: number;
  /** How the questions name an entry. */
  downloadLabel: (entry: StorageEntry) => string;
  deleteLabel: (entry: StorageEntry) => string;
  downloadButton: string;
  renameQuestion?: (entry: StorageEntry) => TextQuestion & { text: string };
  /** The table counts as loading while a rename runs. */
  renameLoads?: boolean;
  uploadHint: string;
  /** Larger files are taken off the upload list. */
  maxFileSize?: number;
}

const MAX_FILE_SIZE = 1024 ** 3;

const plainFileLabel = (entry: StorageEntry) => (entry.isDir ? kindLabel(entry) : `"${entry.name}"`);
const withContentsLabel = (entry: StorageEntry) => kindLabel(entry) + (entry.isDir ? '及其所有内容' : '');

export const S3_STORE: Store = {
  requests: s3Requests,
  picker: { type: 's3', placeholder: '请选择 S3 凭证', takeOnly: true },
  noCredential: '请先选择对象存储凭证',
  paging: 'server',
  listFailed: '获取文件列表失败',
  largestUnit: 'TB',
  nameWidth: 200,
  actionsWidth: 300,
  downloadLabel: plainFileLabel,
  deleteLabel: withContentsLabel,
  downloadButton: '确定下载',
  uploadHint: '最大 1GB',
  maxFileSize: MAX_FILE_SIZE,
};

export const SFTP_STORE: Store = {
  requests: sftpRequests,
  picker: { type: ['ssh', 'ssh-sftp'], placeholder: '请选择 SSH 凭证', quiet: true },
  noCredential: '请先选择 SSH 凭证',
  paging: 'local',
  listFailed: '获取文件列表失败',
  clearOnFailure: true,
  showsMode: true,
  largestUnit: 'GB',
  nameWidth: 260,
  actionsWidth: 260,
  downloadLabel: kindLabel,
  deleteLabel: kindLabel,
  downloadButton: '确定',
  renameQuestion: (entry) => ({
    title: `重命名 ${kindLabel(entry)}`,
    text: '请输入新的名称',
    kind: 'info',
    problem: (name) => (name.trim() ? undefined : '名称不能为空'),
  }),
  renameLoads: true,
  uploadHint: '支持任意大小文件和文件夹',
};

export const WEBDAV_STORE: Store = {
  requests: webdavRequests,
  picker: { type: 'webdav', placeholder: '请选择 WebDAV 凭证', takeOnly: true },
  noCredential: '请先选择 WebDAV 凭证',
  paging: 'none',
  listFailed: '获取目录列表失败',
  largestUnit: 'TB',
  nameWidth: 200,
  actionsWidth: 220,
  downloadLabel: plainFileLabel,
  deleteLabel: withContentsLabel,
  downloadButton: '确定下载',
  renameQuestion: () => ({ title: '重命名', text: '请输入新名称', placeholder: '请输入新名称' }),
  uploadHint: '最大 1GB',
  maxFileSize: MAX_FILE_SIZE,
};
