import type { CSSProperties } from "react";
import { usePhotoUrl } from "../../application/ui/pictures/user-photos";
import type { OfferedBot } from "./official-bots-api";
import "./bot-picture.css";

/** What the community has given the bot to look like, or else the bot's own sign. */
export function OfficialBotIcon({
  offered: { entry, bot },
  size = 40,
}: {
  offered: OfferedBot;
  size?: number;
}) {
  const photoUrl = usePhotoUrl("user", bot?.userId ?? "", bot?.userId ? bot.look.photoRev : null);
  const style = { "--bot": entry.color, width: size, height: size, fontSize: size / 2 } as CSSProperties;
  return (
    <span className="bot-picture" style={style} aria-hidden>
      {photoUrl ? <img src={photoUrl} alt="" draggable={false} /> : entry.icon}
    </span>
  );
}
