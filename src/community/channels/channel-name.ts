/** People write the sign that channels have in front of their names along with it. */
export function cleanChannelName(typed: string): string {
  return typed.trim().replace(/^#/, "").trim();
}

export function confirmChannelName(name: string | null, typed: string): boolean {
  const wanted = name?.trim();
  return Boolean(wanted) && cleanChannelName(typed) === wanted;
}
