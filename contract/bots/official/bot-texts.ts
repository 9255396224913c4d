/** Texts that bots fill in when they speak. */
export const GREETING_PLACEHOLDERS = ["{user}", "{name}", "{server}", "{count}"] as const;
export const LEVEL_UP_PLACEHOLDERS = ["{user}", "{level}"] as const;
export const ALERT_PLACEHOLDERS = ["{creator}", "{title}", "{url}", "{role}"] as const;

/** A name that holds a placeholder itself is left as it is. Names go without their braces. */
export function fillPlaceholders(text: string, values: Readonly<Record<string, string | number>>): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
