/** How large files may be, and in what pieces they come. */

/** Of a plain file, as the client counts. */
export const FILE_MAX_BYTES = 1_000_000_000;
/** Sealing adds 16 bytes to each mebibyte that has begun. */
export const ATTACHMENT_MAX_BYTES = FILE_MAX_BYTES + 16 * Math.ceil(FILE_MAX_BYTES / 2 ** 20);
/** A larger file comes in parts of this size, so that a broken connection costs one of them. */
export const PART_BYTES = 8 * 2 ** 20;
