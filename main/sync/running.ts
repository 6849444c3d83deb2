import { inTurn } from '../core/in-turn';
import type { SyncPayload } from './payload';

/** What goes on at the moment; none of it outlasts the process. */
export const running = {
  uploading: false,
  fetching: false,
  /** Signed by another authority than the data before it: waits for the operator's word. */
  heldBack: null as SyncPayload | null,
};

/** A change of mode and the taking over of data never mix: each finds what the one before it has left. */
export const changeInTurn = inTurn();

/** The same for the storage object of a primary. */
export const storageInTurn = inTurn();
