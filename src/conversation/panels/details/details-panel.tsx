/*
 * Chooses by conversation type: channels get ChannelDetails, anything else TalkDetails, with the
 * props passed on unchanged.
 */
import type { PanelProps } from "../panel-place";
import { ChannelDetails } from "./channel-details";
import { TalkDetails } from "./talk-details";

/** Everything about the open conversation. */
export default function DetailsPanel(props: PanelProps) {
  return props.conversation.type === "CHANNEL" ? <ChannelDetails {...props} /> : <TalkDetails {...props} />;
}
