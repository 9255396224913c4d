/**
 * Where a sealed file waits until the service has it. A large one lies on the disk, in a folder of the page's own that
 * nothing else reads: held in memory, a long video would push everything else out. Its key never goes there.
 */
import type { Bytes } from "../../../contract/crypto/bytes";
import { BlobBuilder } from "../cipher/blob-builder";
import { OPAQUE_TYPE } from "../file-types";
import { HELD_MAX_BYTES } from "../limits";

const FOLDER = "sealed-files";

export interface CiphertextStore {
  /** The bytes mustn't change any more. */
  add(sealed: Bytes): void;
  finish(): Promise<Blob>;
  /** For a file that isn't wanted any more. */
  drop(): Promise<void>;
}

/** On the disk only in a worker, which alone may write there without waiting for each piece. */
export async function openCiphertextStore(size: number): Promise<CiphertextStore> {
  if (size <= HELD_MAX_BYTES) return storeInMemory();
  // Without room on the disk there may still be room in memory.
  return openFile(size).catch(storeInMemory);
}

function storeInMemory(): CiphertextStore {
  const builder = new BlobBuilder();
  return {
    add: (sealed) => builder.add(sealed),
    finish: async () => builder.finish(OPAQUE_TYPE),
    drop: async () => {},
  };
}

/** Of the handle that a worker gets on a file of the page's own folder. */
interface DiskHandle {
  truncate(size: number): void;
  write(bytes: Bytes, options: { at: number }): number;
  close(): void;
}
type WorkerFile = FileSystemFileHandle & { createSyncAccessHandle(): Promise<DiskHandle> };

async function openFile(size: number): Promise<CiphertextStore> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(FOLDER, { create: true });
  // Its ending is what gives the file its type.
  const name = `${crypto.randomUUID()}.bin`;
  const file = (await folder.getFileHandle(name, { create: true })) as WorkerFile;
  const remove = () => folder.removeEntry(name);
  const disk = await reserve(file, size).catch(async (error) => {
    await remove();
    throw error;
  });
  let written = 0;
  return {
    add(sealed) {
      written += disk.write(sealed, { at: written });
    },
    async finish() {
      disk.close();
      return file.getFile();
    },
    async drop() {
      disk.close();
      await remove();
    },
  };
}

/** Fails at once when there isn't room for all of it. */
async function reserve(file: WorkerFile, size: number): Promise<DiskHandle> {
  const disk = await file.createSyncAccessHandle();
  try {
    disk.truncate(size);
    return disk;
  } catch (error) {
    disk.close();
    throw error;
  }
}

/** Frees the disk from a ciphertext that has been sent, or won't be. What can't be removed goes at the next start. */
export async function discardCiphertext(ciphertext: Blob): Promise<void> {
  if (ciphertext instanceof File) await removeFile(ciphertext).catch(() => {});
}

async function removeFile({ name }: File): Promise<void> {
  const root = await navigator.storage.getDirectory();
  await (await root.getDirectoryHandle(FOLDER)).removeEntry(name);
}

/** What an earlier page left when it ended in the middle: the keys of these files went with it. */
export async function discardLeftCiphertexts(): Promise<void> {
  const root = await navigator.storage?.getDirectory();
  await root?.removeEntry(FOLDER, { recursive: true }).catch(() => {});
}
