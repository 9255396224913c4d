/** Stands above the first message that there ever was in a conversation. */
import type { ReactNode } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { Avatar } from "../../application/ui/pictures/avatar";
import { ChannelKindIcon } from "../../community/channels/channel-kinds";
import { useText } from "../../i18n/text";
import "./conversation-start.css";

interface ConversationStartProps extends Pick<Conversation, "type" | "kind" | "closed" | "topic"> {
  title: string;
  /** Of the initials where there is no picture. */
  color: number;
  avatar?: ReactNode;
  /** For those who may describe the conversation and add people. */
  onManage?: () => void;
}

export function ConversationStart(props: ConversationStartProps) {
  const { type, kind, closed, title, topic, color, avatar, onManage } = props;
  const text = useText();
  const isChannel = type === "CHANNEL";
  const line = {
    CHANNEL: topic || text("start_channel"),
    DM: text("start_dm", { name: title }),
    GROUP: text("start_group"),
  }[type];
  return (
    <section className="conversation-start">
      {isChannel ? (
        <span className="conversation-start-disc">
          <ChannelKindIcon kind={kind} closed={closed} voice={false} format="text" size={26} />
        </span>
      ) : (
        (avatar ?? <Avatar name={title} colorIndex={color} size={52} decorative />)
      )}
      <h2 dir="auto">{isChannel ? text("start_welcome", { name: title }) : title}</h2>
      <p dir="auto">{line}</p>
      <p className="faint">{text("start_history")}</p>
      {onManage && (
        <div className="conversation-start-actions">
          {!topic && (
            <button type="button" className="button secondary small" onClick={onManage}>
              {text("start_add_description")}
            </button>
          )}
          <button type="button" className="button secondary small" onClick={onManage}>
            {text("start_add_people")}
          </button>
        </div>
      )}
    </section>
  );
}
