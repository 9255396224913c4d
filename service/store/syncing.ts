/**
 * Brings changes through a power cut. The database writes each to its log at once, which survives the end of the process;
 * the disk has it only after a sync. That takes long, so there is one for all changes of a moment.
 */
import { type FileHandle, open } from "node:fs/promises";
import { dirname } from "node:path";

export class Syncing {
  /** Whether something was changed since the last sync began. */
  private isBehind = false;
  private running: Promise<void> | null = null;
  private next: Promise<void> | null = null;

  constructor(private readonly sync: () => Promise<void>) {}

  noteChange(): void {
    this.isBehind = true;
  }

  /** Resolves when all that was changed until now is on the disk. */
  async done(): Promise<void> {
    if (this.isBehind) this.next ??= this.syncNext();
    await (this.next ?? this.running);
  }

  private async syncNext(): Promise<void> {
    // Who waits for that one hears how it went.
    await this.running?.catch(() => {});
    this.next = null;
    this.isBehind = false;
    this.running = this.sync();
    try {
      await this.running;
    } catch (error) {
      this.isBehind = true;
      throw error;
    } finally {
      this.running = null;
    }
  }
}

/** A file that others write to. */
export class SyncedFile {
  private opened: Promise<FileHandle> | null = null;

  constructor(private readonly path: string) {}

  async sync(): Promise<void> {
    this.opened ??= this.open().catch((error) => {
      this.opened = null;
      throw error;
    });
    await (await this.opened).datasync();
  }

  /** Once, so that the disk also knows the file's name. */
  private async open(): Promise<FileHandle> {
    await syncFolder(dirname(this.path));
    return open(this.path, "r+");
  }

  close(): void {
    // Resolves once a sync that is under way has ended. There is nothing left to be done with it.
    void this.opened?.then((file) => file.close()).catch(() => {});
    this.opened = null;
  }
}

let lastFile = Promise.resolve();

/**
 * For large files. Each sync of one holds for long one of the few threads by which the records are kept, too, so there is one
 * at a time: nobody's message waits because others send files.
 */
export function syncLargeFile(file: FileHandle): Promise<void> {
  const synced = lastFile.then(() => file.sync());
  lastFile = synced.catch(() => {});
  return synced;
}

/**
 * Without it, a file that was made or moved may be gone after a power cut. Windows has no such thing, and neither have some
 * network drives.
 */
export async function syncFolder(path: string): Promise<void> {
  if (process.platform === "win32") return;
  const folder = await open(path, "r");
  try {
    await folder.sync();
  } catch (error) {
    if (!(error instanceof Error && "code" in error && error.code === "EINVAL")) throw error;
  } finally {
    await folder.close();
  }
}
