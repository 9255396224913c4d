/** The browser reads the file some time after the click. */
const READ_WITHIN_MS = 30_000;

/** Has the browser save it as a download. */
export function offerFile(file: Blob, name: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(file);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), READ_WITHIN_MS);
}
