import { request } from './declare';
import type { TransportResult } from './transport';

export const backup = {
  /** Gives a node the S3 storage of a credential for its scheduled backups; returns the agent's reply. */
  backupUpdateS3:
    request<(target: { nodeId: number | string; credentialId: number | string }) => TransportResult>(
      'backup:updateS3',
    ),
};
