import { virtDiscs } from './discs';
import { virtEnvironment } from './environment';
import { virtExports } from './exports';
import { virtImages } from './images';
import { virtInstances } from './instances';
import { virtNetwork } from './network';
import { virtScreens } from './screens';
import { virtSnapshots } from './snapshots';

/** Everything below /virt but the text console, which is one of the terminals. */
export const VIRT_FAMILIES = [
  virtEnvironment,
  virtInstances,
  virtSnapshots,
  virtNetwork,
  virtDiscs,
  virtExports,
  virtImages,
  virtScreens,
];
