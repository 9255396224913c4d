/**
 * Request paths. Ids in them may come from other people's messages, so each value stays the one segment, or the one
 * query value, that it was meant to be: path`/v1/users/${userId}/photo`.
 */
export function path(texts: TemplateStringsArray, ...values: readonly (string | number)[]): string {
  return texts.reduce((start, text, index) => {
    const value = String(values[index - 1]);
    if (!start.includes("?") && /^\.{0,2}$/.test(value))
      throw new Error(`"${value}" can't be part of a path`);
    return start + encodeURIComponent(value) + text;
  });
}

/** Parameters without a value are left out. */
export function withQuery(
  path: string,
  parameters: Readonly<Record<string, string | number | boolean | null | undefined>>,
): string {
  const given = Object.entries(parameters).filter(([, value]) => value !== null && value !== undefined);
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
  return query ? `${path}?${query}` : path;
}
