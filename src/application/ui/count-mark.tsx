/** How much is new: unread messages, messages to the user, or mentions of them. */
interface CountMarkProps {
  count: number;
  kind?: "direct" | "mention";
  /** On the corner of the picture that it belongs to, or of an icon, which says already what is counted. */
  over?: boolean | "icon";
}

export function CountMark({ count, kind, over }: CountMarkProps) {
  if (count <= 0) return null;
  const shown = count > 99 ? "99+" : String(count);
  return (
    <>
      {/* For whoever hears it after the words before it. */}{" "}
      <span className={["mark", kind, over && "over"].filter(Boolean).join(" ")}>
        {kind === "mention" && over !== "icon" ? `@${shown}` : shown}
      </span>
    </>
  );
}
