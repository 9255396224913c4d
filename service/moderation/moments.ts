/** For the log, whose readers may live anywhere. */
export function inUtc(moment: number): string {
  return `${new Date(moment).toISOString().slice(0, 16).replace("T", " ")} UTC`;
}
