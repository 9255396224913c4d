/** Names of files that others have given: made safe to show and to save, and told apart when opening them runs something. */
import { cutText } from "../../contract/text/cutting";

const LONGEST_NAME = 120;
const ENDING = /\.[A-Za-z0-9]{1,10}$/;

const RISKY_ENDINGS =
  /\.(?:apk|apks|xapk|exe|msi|bat|cmd|com|scr|ps1|vbs|js|jse|sh|bash|command|app|dmg|pkg|deb|rpm|jar|dll|lnk|reg|docm|xlsm|pptm|htm|html|svg)[\s.]*$/i;

/** A long name keeps its ending. */
export function safeAttachmentName(name: string): string {
  const own = name.slice(Math.max(name.lastIndexOf("/"), name.lastIndexOf("\\")) + 1);
  const visible = own.replace(/[\p{Cc}\p{Cf}\u2028\u2029]/gu, "");
  const safe = visible
    .replace(/[:*?"<>|]/g, "_")
    .trim()
    .replace(/^[\s.]+/, "");
  if (safe.length <= LONGEST_NAME) return safe || "file";
  const ending = ENDING.exec(safe)?.[0] ?? "";
  return cutText(safe, LONGEST_NAME - ending.length) + ending;
}

/** Whether the system may run such a file, or show it with its scripts. It drops dots and blanks at the end of a name. */
export function isRiskyFileName(name: string): boolean {
  return RISKY_ENDINGS.test(safeAttachmentName(name));
}
