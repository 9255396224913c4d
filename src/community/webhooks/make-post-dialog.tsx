/** Puts a rich post together, with a look at what it will be, and posts it through a webhook of the channel. */
import { Check, Copy, FileJson, SmilePlus } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { WebhookRecord } from "../../../contract/communities/webhook-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { extractCustomEmoji, toExpressionRef } from "../../../contract/messages/expression-rules";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { AddButton } from "../../application/ui/forms/add-button";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { moveListItem } from "../../application/ui/lists/moving";
import { useMenuAnchor } from "../../application/ui/menus/menu";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { useCopied } from "../../application/ui/use-copied";
import { EmojiMenu } from "../../expressions/emoji/emoji-menu";
import { expressionsOfKind, useCommunityExpressions } from "../../expressions/library/expression-lists";
import { BoxEditor } from "./box-editor";
import { ImportJsonDialog } from "./import-json-dialog";
import { LinkButtonsEditor } from "./link-buttons-editor";
import { validatePostDraft } from "./post-checks";
import {
  buildPostPayload,
  defaultPostDraft,
  newPostBox,
  POST_BUILDER_LIMITS,
  type PostBoxDraft,
  type PostDraft,
  postDraftToJson,
  USUAL_COLOUR,
} from "./post-draft";
import { PostPreview } from "./post-preview";
import { createWebhook, type NewAddress, postViaWebhook } from "./webhooks-api";
import "./make-post-dialog.css";

/**
 * Made once outside the component, so useAction gets the same function at every render.
 */
const describe = describeWith("Couldn't post. Try again.");
/**
 * The select's value while no webhook is found; with an empty list it belongs to the one option
 * offered.
 */
const NEW_WEBHOOK = "";

interface MakePostDialogProps {
  channel: Conversation;
  orgId: string;
  /** The channel's, of which one posts. */
  webhooks: readonly WebhookRecord[];
  /** Without one, the first post makes it. */
  onMade: (address: NewAddress) => void;
  /**
   * Gets the webhook that posted, with its new lastUsedAt, just before the dialog closes.
   */
  onPosted: (webhook: WebhookRecord) => void;
  onClose: () => void;
}

/**
 * Holds the draft, the chosen webhook and the posting itself. The editors each get a part of the
 * draft and report back through change, an import replaces the draft as a whole, and each render
 * works out the problems and the preview from the result.
 */
export function MakePostDialog(props: MakePostDialogProps) {
  const { channel, orgId, webhooks, onMade, onPosted, onClose } = props;
  const engine = useEngine();
  const action = useAction(describe);
  const once = useSameRequest();
  // Undefined when the community isn't among the orgs, and then the proposed welcome says "the
  // community".
  const communityName = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.name);
  // State keeps this one result for as long as the dialog is mounted. defaultPostDraft gives its
  // boxes and buttons new keys at each call, so a draft built afresh would differ from the one
  // being edited, and isWritten would be true before anything was typed.
  const [proposed] = useState(() => defaultPostDraft(communityName ?? "the community"));
  const [draft, setDraft] = useState(proposed);
  // Takes the first webhook there is when the dialog opens. Later changes to the list don't move
  // the choice.
  const [chosenId, setChosenId] = useState(webhooks[0]?.id);
  // The same list goes to the preview and into the request.
  const customEmoji = useNamedEmoji(orgId, draft.content);
  // Looked up at each render, so a webhook that was just made is found once the caller has put it
  // in the list. Null makes post create one first.
  const webhook = webhooks.find(({ id }) => id === chosenId) ?? null;
  // Decides three things: whether the title field shows, whether a title is required, and whether
  // an imported title is kept.
  const isForum = channel.format === "forum";
  const problems = validatePostDraft(draft, isForum);
  // Merges into the current state rather than this render's draft, so two changes to different
  // fields before the next render both survive.
  const change = (changes: Partial<PostDraft>) => setDraft((current) => ({ ...current, ...changes }));

  // Tells the caller and sets the choice before anything is posted. If the post then fails, the
  // webhook isn't forgotten: once the caller lists it, the next try finds it by chosenId instead
  // of making another. It is also returned, because the running post still sees the null of its
  // own render.
  const makeWebhook = async () => {
    const place = { orgId, channelId: channel.id };
    const made = await once(place, (requestId) => createWebhook(engine, place, requestId));
    onMade(made);
    setChosenId(made.webhook.id);
    return made.webhook;
  };
  // Goes in a fixed order: find or make the webhook, send, report, close. When a step before the
  // report fails, the rest is skipped, so the dialog stays open with the draft for another try.
  const post = async () => {
    const poster = webhook ?? (await makeWebhook());
    // Spreading false adds nothing, so customEmoji is left out altogether when the text names
    // none, rather than sent as an empty list.
    const wanted = { ...buildPostPayload(draft), ...(customEmoji.length > 0 && { customEmoji }) };
    // The webhook's id joins the payload in the value given to once, so the same post through
    // another webhook is a different value.
    const lastUsedAt = await once({ ...wanted, poster: poster.id }, (requestId) =>
      postViaWebhook(engine, orgId, poster, wanted, requestId),
    );
    onPosted({ ...poster, lastUsedAt });
    engine.notice("info", `Posted as ${poster.name}.`);
    onClose();
  };
  // Post is disabled while a run is under way, so a second click can't send the post again, and
  // while a problem is left, which the Problems list then explains.
  const footer = (
    <>
      <CancelButton />
      <button
        type="button"
        className="button"
        disabled={action.busy || problems.length > 0}
        onClick={() => void action.run(post)}
      >
        {action.busy ? "Posting…" : "Post"}
      </button>
    </>
  );
  return (
    <ModalDialog
      title="Make a post"
      subtitle={`In #${channel.name || "channel"}, posted by a webhook`}
      width="min(1080px, 96vw, 100%)"
      footer={footer}
      isWritten={!jsonEqual(draft, proposed)}
      onClose={onClose}
    >
      <div className="make-post-dialog">
        <div className="forms-step">
          <Tools
            draft={draft}
            orgId={orgId}
            onEmoji={(emoji) => change({ content: draft.content + emoji })}
            // Elsewhere than in a forum nobody could see the title, or change it.
            onImport={(imported) => setDraft(isForum ? imported : { ...imported, threadName: "" })}
          >
            <SelectField
              label="Post as"
              value={webhook?.id ?? NEW_WEBHOOK}
              options={
                webhooks.length > 0
                  ? webhooks.map(({ id, name }) => ({ value: id, label: name }))
                  : [{ value: NEW_WEBHOOK, label: "A new webhook (made when you post)" }]
              }
              onValue={setChosenId}
            />
          </Tools>
          <ErrorBanner text={action.error} />
          {isForum && (
            <TextField
              label="Post title"
              value={draft.threadName}
              onValue={(threadName) => change({ threadName })}
              maxLength={POST_BUILDER_LIMITS.threadName}
              dir="auto"
            />
          )}
          <TextArea
            label="Text above the boxes"
            value={draft.content}
            onValue={(content) => change({ content })}
            maxLength={POST_BUILDER_LIMITS.content}
            rows={2}
          />
          <Boxes boxes={draft.boxes} onChange={(boxes) => change({ boxes })} />
          <LinkButtonsEditor buttons={draft.buttons} onChange={(buttons) => change({ buttons })} />
        </div>
        <div className="forms-step make-post-dialog-aside">
          <Problems problems={problems} />
          <PostPreview draft={draft} webhook={webhook} customEmoji={customEmoji} />
        </div>
      </div>
    </ModalDialog>
  );
}

/** The community's own emoji in a text. They travel with it, so that every reader sees them. */
function useNamedEmoji(orgId: string, text: string) {
  const expressions = useCommunityExpressions(orgId, true);
  // Falls back to an empty list while there are no expressions to search, so the callers can read
  // its length at any time.
  return expressions
    ? extractCustomEmoji(expressionsOfKind(expressions, "emoji").map(toExpressionRef), text)
    : [];
}

interface ToolsProps {
  draft: PostDraft;
  orgId: string;
  /**
   * The dialog adds the emoji to the end of the text above the boxes, wherever the cursor stands.
   */
  onEmoji: (emoji: string) => void;
  onImport: (draft: PostDraft) => void;
  children: ReactNode;
}

/**
 * Shows the children, here the webhook select, followed by the emoji, import and copy buttons. Its
 * own state is just what is open and what was copied; anything that alters the draft goes up
 * through onEmoji or onImport.
 */
function Tools({ draft, orgId, onEmoji, onImport, children }: ToolsProps) {
  const engine = useEngine();
  const emojiMenu = useMenuAnchor();
  const [isImporting, setImporting] = useState(false);
  const { copied, copy } = useCopied(null);
  // Made from the tidied payload, so blank boxes, blank buttons and surrounding spaces aren't in
  // what is copied.
  const json = postDraftToJson(draft);
  // Compares the texts instead of keeping a flag, so "Copied" gives way to "Copy JSON" as soon as
  // an edit alters the payload. A space typed at the end of the text doesn't, as it is trimmed
  // away.
  const isCopied = copied === json;
  const copyJson = async () => {
    // Copying runs outside the dialog's action, so a failure goes to a notice and not to the error
    // banner.
    if (!(await copy(json))) engine.notice("error", "Couldn't copy the JSON.");
  };
  // Needs its capital: JSX takes a lower-case name for an HTML element.
  const CopyIcon = isCopied ? Check : Copy;
  return (
    <div className="make-post-dialog-tools">
      {children}
      <button
        type="button"
        className="button secondary small"
        aria-haspopup="menu"
        aria-expanded={emojiMenu.anchor !== null}
        onClick={(event) => emojiMenu.open(event.currentTarget)}
      >
        <SmilePlus size={16} aria-hidden />
        Emoji
      </button>
      <button type="button" className="button secondary small" onClick={() => setImporting(true)}>
        <FileJson size={16} aria-hidden />
        Import JSON
      </button>
      <button type="button" className="button secondary small" onClick={() => void copyJson()}>
        <CopyIcon size={16} aria-hidden />
        {isCopied ? "Copied" : "Copy JSON"}
      </button>
      {emojiMenu.anchor && (
        <EmojiMenu
          label="Emoji"
          orgId={orgId}
          anchor={emojiMenu.anchor}
          align="start"
          onPick={onEmoji}
          onClose={emojiMenu.close}
        />
      )}
      {isImporting && <ImportJsonDialog onImport={onImport} onClose={() => setImporting(false)} />}
    </div>
  );
}

interface BoxesProps {
  boxes: readonly PostBoxDraft[];
  /**
   * Gets the whole new list, not just the box that changed.
   */
  onChange: (boxes: readonly PostBoxDraft[]) => void;
}

/**
 * Passes each change up as a new array. An edited box arrives as next and is put in the place of
 * the one with the same key, so BoxEditor has to keep the key or nothing is replaced. A move is
 * relative: offset -1 takes the box at index 2 to index 1. An added box starts with a colour,
 * which alone is enough for buildPostPayload to keep it.
 */
function Boxes({ boxes, onChange }: BoxesProps) {
  return (
    <section className="forms-step" aria-label="Boxes">
      <h3>Boxes</h3>
      {boxes.map((box, index) => (
        <BoxEditor
          key={box.key}
          box={box}
          index={index}
          count={boxes.length}
          onChange={(next) => onChange(boxes.map((other) => (other.key === next.key ? next : other)))}
          onMove={(offset) => onChange(moveListItem(boxes, index, index + offset))}
          onRemove={() => onChange(boxes.filter((other) => other !== box))}
        />
      ))}
      <AddButton
        label="Add box"
        disabled={boxes.length >= POST_BUILDER_LIMITS.boxes}
        onClick={() => onChange([...boxes, newPostBox(USUAL_COLOUR)])}
      />
    </section>
  );
}

/**
 * The sentences serve as React keys, so they have to differ from each other. Those about boxes and
 * buttons do so by their number: "Box 1: …" and "Box 2: …".
 */
function Problems({ problems }: { problems: readonly string[] }) {
  if (problems.length === 0) return null;
  return (
    <section className="banner warning make-post-dialog-problems" aria-label="Before posting">
      <strong>Before posting</strong>
      <ul>
        {problems.map((problem) => (
          <li key={problem}>{problem}</li>
        ))}
      </ul>
    </section>
  );
}
