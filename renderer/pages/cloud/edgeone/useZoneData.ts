import type { EdgeOneZoneOwner } from '@bridge/edgeone';
import { useRemote, type RemoteOptions } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';

/** What a dialog reads about the zone in its properties, each time it calls `load`. */
export const useZoneData = <Data>(
  props: EdgeOneZoneOwner,
  read: (zone: EdgeOneZoneOwner) => Promise<Data>,
  options: RemoteOptions,
) =>
  useRemote(() => ({ credentialId: props.credentialId, zoneId: props.zoneId }), read, {
    manual: true,
    onFailure: toast.error,
    ...options,
  });
