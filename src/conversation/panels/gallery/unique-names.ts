/** Names for files that lie side by side. */

/** Many systems take "Photo.JPG" and "photo.jpg" for one file. */
export function uniqueFileNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name) => {
    let free = name;
    for (let count = 1; taken.has(free.toLowerCase()); count++) free = numberedName(name, count);
    taken.add(free.toLowerCase());
    return free;
  });
}

/** The number stands before the ending; a name that begins with its only dot has none. */
export function numberedName(name: string, count: number): string {
  const dot = name.lastIndexOf(".");
  const end = dot > 0 ? dot : name.length;
  return `${name.slice(0, end)} (${count})${name.slice(end)}`;
}
