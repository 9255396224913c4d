/** "1 reply", "5 replies". */
export function pluralize(count: number, one: string, many = `${one}s`): string {
  // Only 1 is singular: 0 with "reply" and "replies" gives "0 replies".
  return `${count} ${count === 1 ? one : many}`;
}
