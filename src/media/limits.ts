/** From what size on a file is treated as a large one. */

/** A larger file is sealed in chunks. */
export const SINGLE_SHOT_MAX_BYTES = 26_214_400;
export const DEFAULT_CHUNK_BYTES = 1_048_576;
/** A larger ciphertext is hashed while it is made or read, and waits on the disk until it is sent. */
export const HELD_MAX_BYTES = 68_157_440;
/** A larger file goes to the user's disk while it arrives, and isn't kept for whoever asks next. */
export const SHARED_MAX_BYTES = 67_108_864;
