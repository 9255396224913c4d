/** Who a message is from that another program has posted: a name and a picture of its own. */
import type { WebhookIdentity } from "../../application/messages/rich-content";
import { Avatar, stringHash } from "../../application/ui/pictures/avatar";
import { usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { BotTag } from "../../people/look/badges";

interface WebhookAvatarProps extends WebhookIdentity {
  size?: number;
}

export function WebhookAvatar({ id, name, avatarRev, size = 38 }: WebhookAvatarProps) {
  const photoUrl = usePhotoUrl("webhook", id, avatarRev);
  return <Avatar name={name} colorIndex={stringHash(id)} size={size} photoUrl={photoUrl} decorative />;
}

export function WebhookName({ webhook }: { webhook: WebhookIdentity }) {
  return (
    <>
      <strong className="message-row-webhook" dir="auto">
        {webhook.name}
      </strong>
      <BotTag title="Posted through a webhook" />
    </>
  );
}
