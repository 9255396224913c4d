import { Link2 } from "lucide-react";
import { useCallback, useEffect, useMemo, useState } from "react";
import { catchUpOnConversations } from "../../application/engine/connection/places";
import { postingStatusIn } from "../../application/engine/messages/compose";
import { whenLive } from "../../application/engine/messages/live-message";
import { byRecentActivity } from "../../application/lists/conversation-lists";
import type { LocalMessage } from "../../application/messages/local-message";
import { firstWords, messagePreviewText } from "../../application/messages/message-preview";
import { errorMessageOr } from "../../application/readable-error";
import type { AppState } from "../../application/state/app-state";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { TextArea } from "../../application/ui/forms/text-area";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import {
  ConversationIcon,
  communityName,
  conversationTitle,
} from "../../community/channels/conversation-title";
import { currentTexts, useText } from "../../i18n/text";
import { copyMessageLink, isShareableMessage } from "../message/message-link";
import { forwardMessage, LONGEST_NOTE, MOST_TARGETS } from "./forward-message";
import type { MessageDialogProps } from "./message-dialog";
import "./message-dialogs.css";

const MOST_SHOWN = 40;

function describeFailure(error: unknown): string {
  return errorMessageOr(error, currentTexts()("fwd_failed"));
}

/** The ids of those that the user may write to, newest activity first. A voice channel shows no messages. */
function findTargets(state: AppState): string[] {
  return Object.values(state.conversations)
    .filter(({ id, archived, voice }) => !archived && !voice && postingStatusIn(state, id)?.post)
    .sort(byRecentActivity(state))
    .map(({ id }) => id);
}

export default function ForwardDialog({ message, onClose }: MessageDialogProps) {
  const engine = useEngine();
  const text = useText();
  const [note, setNote] = useState("");
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const sending = useAction(describeFailure);
  // Whoever writes meanwhile moves nobody under the hand that chooses.
  const [local] = useState(() => engine.state.get().local);
  const targets = useAppState((state) => findTargets({ ...state, local }), shallowEqual);
  useEffect(() => void catchUpOnConversations(engine), [engine]);
  const groups = useMemo(() => [{ key: "conversations", title: null, items: targets }], [targets]);
  const nameOf = useCallback(
    (id: string) => {
      const state = engine.state.get();
      const names = [conversationTitle(state, id, engine.device.userId), communityName(state, id)];
      return names.filter(Boolean).join(" ");
    },
    [engine],
  );
  const isFull = chosen.length >= MOST_TARGETS;
  const toggle = (id: string) =>
    setChosen(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
  const forward = () =>
    sending.run(async (left) => {
      const live = await whenLive(engine, message);
      if (!live || left.aborted) return;
      const sent = await forwardMessage(engine, live, chosen, note, left);
      if (left.aborted) {
        engine.notice("info", text("fwd_stopped", { n: sent.length, all: chosen.length }));
        return;
      }
      const missed = chosen.length - sent.length;
      const [first] = sent;
      const counts = { n: sent.length, missed };
      const name = first
        ? conversationTitle(engine.state.get(), first.conversationId, engine.device.userId)
        : text("fwd_the_conversation");
      const some = missed > 0 ? text("fwd_done_some", counts) : text("fwd_done_n", { n: sent.length });
      engine.notice(
        missed > 0 ? "error" : "info",
        sent.length === 1 && missed === 0 ? text("fwd_done_one", { name }) : some,
      );
      onClose();
    }, "stops");
  const label = chosen.length > 1 ? text("fwd_to_n", { n: chosen.length }) : text("msg_forward");
  return (
    <ModalDialog
      title={text("fwd_title")}
      isTranslated
      isWritten={chosen.length > 0}
      onClose={onClose}
      footer={
        <>
          {isShareableMessage(message) && (
            <button
              type="button"
              className="button secondary"
              onClick={() => void copyMessageLink(engine, message)}
            >
              <Link2 size={16} aria-hidden />
              {text("fwd_copy_link")}
            </button>
          )}
          <button
            type="button"
            className="button"
            disabled={chosen.length === 0 || sending.busy || message.deleted}
            onClick={() => void forward()}
          >
            {sending.busy ? text("fwd_busy") : label}
          </button>
        </>
      }
    >
      <div className="message-dialogs">
        <Forwarded message={message} />
        <ChoiceList
          label={text("fwd_conversations")}
          searchLabel={text("fwd_find")}
          from={groups}
          most={MOST_SHOWN}
          keyOf={same}
          nameOf={nameOf}
          look="person-row"
          row={(id) => <Target id={id} />}
          empty={() => text("fwd_none")}
          isChosen={(id) => chosen.includes(id)}
          multiple
          isDisabled={(id) => isFull && !chosen.includes(id)}
          onPick={toggle}
        />
        <p className="muted" role="status">
          {text(isFull ? "fwd_full" : "fwd_choose", { n: MOST_TARGETS })}
        </p>
        <TextArea
          label={text("fwd_note")}
          rows={2}
          placeholder={text("fwd_note_placeholder")}
          maxLength={LONGEST_NOTE}
          value={note}
          onValue={setNote}
        />
        <p className="muted">{text("fwd_explain")}</p>
        <ErrorBanner text={sending.error} />
      </div>
    </ModalDialog>
  );
}

function Forwarded({ message }: { message: LocalMessage }) {
  const text = useText();
  const { text: words, attachments, deleted } = message;
  if (deleted) return <p role="status">{text("msg_deleted")}</p>;
  const files = attachments.length;
  return (
    <section className="message-dialogs-preview" aria-label={text("fwd_what")}>
      {(words || files === 0) && <p dir="auto">{firstWords(words) || text("fwd_message")}</p>}
      {files > 0 && (
        <small>
          {words ? text(files === 1 ? "fwd_file" : "fwd_files", { n: files }) : messagePreviewText(message)}
        </small>
      )}
    </section>
  );
}

const same = (id: string) => id;

function Target({ id }: { id: string }) {
  const { device } = useEngine();
  const title = useAppState((state) => conversationTitle(state, id, device.userId));
  const community = useAppState((state) => communityName(state, id));
  return (
    <>
      <ConversationIcon id={id} size={30} />
      <span className="two-lines">
        <strong dir="auto">{title}</strong> {community && <small dir="auto">{community}</small>}
      </span>
    </>
  );
}
