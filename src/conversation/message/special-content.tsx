/**
 * What some messages show in place of their words. Each kind has its row here; a message for which none has anything
 * shows its text, which says the same.
 */
import { MapPin, UserRound } from "lucide-react";
import type { ReactNode } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { mapLinkOf } from "../../application/messages/rich/people-places";
import type { RichContent } from "../../application/messages/rich-content";
import { Facts } from "../../application/ui/facts";
import { AnimojiView } from "../../expressions/emoji/animoji";
import { CustomExpressionImage } from "../../expressions/library/expression-image";
import { BuiltInStickerView } from "../../expressions/stickers/sticker";
import { ProfileCardMessage } from "../../people/profile/shared-profile";
import { MessageGif } from "./message-gif";
import { PollCard } from "./poll-card";

const KINDS: readonly ((rich: RichContent, message: LocalMessage) => ReactNode)[] = [
  ({ poll }, message) => poll && <PollCard message={message} poll={poll} />,
  ({ gif }) => gif && <MessageGif gif={gif} />,
  ({ sticker }, { text }) => sticker && <BuiltInStickerView sticker={sticker} fallback={text} />,
  ({ customSticker }) =>
    customSticker && (
      <CustomExpressionImage
        id={customSticker.id}
        orgId={customSticker.orgId}
        name={customSticker.name}
        sha256={customSticker.sha256}
        sticker
      />
    ),
  ({ animoji }) => animoji && <AnimojiView emoji={animoji} />,
  ({ contact }) => contact?.userId && <ProfileCardMessage card={contact} />,
  ({ contact }) =>
    contact && (
      <p className="message-line">
        <UserRound size={16} aria-hidden />
        <span>
          <Facts of={[contact.name, contact.phones.join(", ")]} />
        </span>
      </p>
    ),
  ({ location }) =>
    location && (
      <a className="message-line" href={mapLinkOf(location)} target="_blank" rel="noopener noreferrer">
        <MapPin size={16} aria-hidden />
        <span>
          <Facts of={[location.label || "Shared location", "open map"]} />
        </span>
      </a>
    ),
];

export function specialContent(message: LocalMessage): ReactNode {
  const { rich } = message;
  if (!rich) return null;
  for (const draw of KINDS) {
    const content = draw(rich, message);
    if (content) return content;
  }
  return null;
}
