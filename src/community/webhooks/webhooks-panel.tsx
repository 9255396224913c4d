/** The webhooks of a channel, where those who look after them make and end them. */
import { Plus, Send } from "lucide-react";
import { useState } from "react";
import type { WebhookRecord } from "../../../contract/communities/webhook-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { useShownSecret } from "../../application/ui/shown-secret";
import { MakePostDialog } from "./make-post-dialog";
import { WebhookHowTo } from "./webhook-how-to";
import { WebhookRow } from "./webhook-row";
import { createWebhook, fetchChannelWebhooks, mergeWebhooks, type NewAddress } from "./webhooks-api";
import "./webhooks-panel.css";

const USUAL_LIMIT = 10;

interface ChannelWebhooksPanelProps {
  channel: Conversation;
  orgId: string;
}

export default function ChannelWebhooksPanel({ channel, orgId }: ChannelWebhooksPanelProps) {
  const engine = useEngine();
  const action = useAction();
  const once = useSameRequest();
  const place = { orgId, channelId: channel.id };
  const loaded = useOnlineData(() => fetchChannelWebhooks(engine, place), [engine, orgId, channel.id]);
  const [changed, setChanged] = useState<readonly WebhookRecord[]>([]);
  const [deleted, setDeleted] = useState<readonly string[]>([]);
  const address = useShownSecret();
  const [isPosting, setPosting] = useState(false);

  const { data, error } = loaded;
  const webhooks = mergeWebhooks(data?.webhooks ?? [], changed).filter(({ id }) => !deleted.includes(id));
  const limit = data?.limit ?? USUAL_LIMIT;
  const isFull = webhooks.length >= limit;

  const change = (webhook: WebhookRecord) =>
    setChanged((all) => [...all.filter(({ id }) => id !== webhook.id), webhook]);
  const showAddress = ({ webhook, token }: NewAddress) => {
    change(webhook);
    address.show({ ownerId: webhook.id, title: `${webhook.name}'s URL`, secret: token });
  };
  const create = async () =>
    showAddress(await once(place, (requestId) => createWebhook(engine, place, requestId)));
  const remove = ({ id }: WebhookRecord) => {
    setDeleted((all) => [...all, id]);
    address.forget(id);
  };
  return (
    <div className="webhooks-panel">
      <p className="muted">
        A webhook lets an app or a site post here: anyone who has its address can post as it. Keep the address
        secret, and make a new one if it gets out.
      </p>
      <ErrorBanner text={action.error ?? (data && error)} />
      <div className="webhooks-panel-tools">
        <button
          type="button"
          className="button small"
          disabled={isFull || action.busy || !data}
          onClick={() => address.beforeAnother(() => void action.run(create))}
        >
          <Plus size={16} aria-hidden />
          New webhook
        </button>
        <button
          type="button"
          className="button secondary small"
          disabled={!data || (isFull && webhooks.length === 0)}
          onClick={() => setPosting(true)}
        >
          <Send className="turns" size={16} aria-hidden />
          Make a post
        </button>
        <span className="faint" role="status">
          {data && `${webhooks.length} of ${limit}`}
        </span>
      </div>
      <Loaded from={loaded}>
        {() =>
          webhooks.length === 0 ? (
            <p className="faint">No webhooks yet.</p>
          ) : (
            <ul className="webhooks-panel-list" aria-label="Webhooks">
              {webhooks.map((webhook) => (
                <li key={webhook.id}>
                  <WebhookRow
                    webhook={webhook}
                    orgId={orgId}
                    token={address.shown?.ownerId === webhook.id ? address.shown.secret : null}
                    box={address.box}
                    beforeAddress={(begin) => address.beforeAnother(begin, webhook.id)}
                    onAddress={showAddress}
                    onChanged={change}
                    onDeleted={() => remove(webhook)}
                  />
                </li>
              ))}
            </ul>
          )
        }
      </Loaded>
      <WebhookHowTo channel={channel} />
      {address.question}
      {isPosting && (
        <MakePostDialog
          channel={channel}
          orgId={orgId}
          webhooks={webhooks}
          onMade={showAddress}
          onPosted={change}
          onClose={() => setPosting(false)}
        />
      )}
    </div>
  );
}
