import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { getPath } from './paths';

export interface SecondStart {
  argv: string[];
  workingDirectory: string;
  additionalData: unknown;
}

/** A process id alone may have gone to another program since, above all after the machine was started anew. */
export function identityOf(process: number): string {
  try {
    const status = readFileSync(`/proc/${process}/stat`, 'utf8');
    const fields = status.slice(status.lastIndexOf(')')).split(' ');
    const [state, startTime] = [fields[1], fields[20]];
    // A killed process is listed until its parent collects it.
    if (state === 'Z') return `${process} ended`;
    return `${process} ${startTime} ${readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()}`;
  } catch {
    return String(process);
  }
}

function isRunning(identity: string) {
  const id = Number.parseInt(identity, 10);
  try {
    process.kill(id, 0);
    return identityOf(id) === identity;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM' && identityOf(id) === identity;
  }
}

const remove = (path: string) => rmSync(path, { recursive: true, force: true });

/** Undefined for a damaged note. */
function readNote(path: string): SecondStart | undefined {
  try {
    const note: SecondStart = JSON.parse(readFileSync(path, 'utf8'));
    return Array.isArray(note.argv) ? note : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The answer is due at once, so the lock is a file with its holder's identity. A second start leaves a note in a folder
 * that the holder watches.
 */
export function lockInstance(additionalData: unknown, onSecondStart: (start: SecondStart) => void): boolean {
  const lock = join(getPath('userData'), 'instance-lock');
  const notes = join(getPath('userData'), 'instance-notes');
  mkdirSync(notes, { recursive: true });

  function readNotes() {
    if (!existsSync(notes)) return;
    for (const name of readdirSync(notes).filter((file) => file.endsWith('.json'))) {
      const note = join(notes, name);
      const start = readNote(note);
      remove(note);
      if (start) onSecondStart(start);
    }
  }
  function leaveNote() {
    const start: SecondStart = { argv: process.argv, workingDirectory: process.cwd(), additionalData };
    const draft = join(notes, String(process.pid));
    writeFileSync(draft, JSON.stringify(start));
    renameSync(draft, `${draft}.json`);
  }
  /** Written aside and then linked, so that nobody ever reads half a lock. */
  function take() {
    const draft = `${lock}-${process.pid}`;
    writeFileSync(draft, identityOf(process.pid));
    try {
      linkSync(draft, lock);
      return true;
    } catch {
      return false;
    } finally {
      rmSync(draft);
    }
  }

  if (!take()) {
    if (isRunning(readFileSync(lock, 'utf8'))) {
      leaveNote();
      return false;
    }
    rmSync(lock, { force: true });
    if (!take()) return lockInstance(additionalData, onSecondStart); // another start was faster
  }
  readdirSync(notes).forEach((name) => remove(join(notes, name)));
  watch(notes, readNotes).unref();
  process.once('exit', () => rmSync(lock, { force: true }));
  return true;
}
