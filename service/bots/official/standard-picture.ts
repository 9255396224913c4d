/** What a bot looks like until a community gives it another picture. `scripts/bot-pictures.mjs` draws them. */
import type { OfficialBot } from "../../bot-records/official-bots";
import { keepPicture } from "../../pictures";
import type { Service } from "../../service";

const PICTURES = import.meta.glob<string>("./pictures/*.webp", {
  query: "?inline",
  import: "default",
  eager: true,
});

/** Its number; those that people send have far higher ones. */
export const STANDARD = 1;

export function keepStandardPicture(service: Service, userId: string, key: OfficialBot): number {
  const [, bytes = ""] = PICTURES[`./pictures/${key}.webp`]?.split(",") ?? [];
  keepPicture(service, userId, "face", Buffer.from(bytes, "base64"));
  return STANDARD;
}
