/** The browser reads the file some time after the click. */
const READ_WITHIN_MS = 30_000;

/** Has the browser save it as a download. */
export function offerFile(file: Blob, name: string): void {
  const address = URL.createObjectURL(file);
  offerAddress(address, name);
  setTimeout(() => URL.revokeObjectURL(address), READ_WITHIN_MS);
}

/** The same for what has an address already. */
export function offerAddress(address: string, name: string): void {
  const link = document.createElement("a");
  link.href = address;
  link.download = name;
  link.click();
}
