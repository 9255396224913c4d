/** Writes a new post of a forum channel. */
import { useState } from "react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { sendText } from "../application/engine/messages/compose";
import { cleanPostTitle } from "../application/messages/rich/build";
import { errorMessageOr } from "../application/readable-error";
import { useEngine } from "../application/state/engine-context";
import { useAction } from "../application/ui/data/action";
import { wayOut } from "../application/ui/data/way-out";
import { FormDialog } from "../application/ui/dialogs/form-dialog";
import { TextField } from "../application/ui/forms/forms";
import { TextArea } from "../application/ui/forms/text-area";
import type { GoTo } from "../application/ui/keys/message-boxes";
import { FORUM_TAGS_MAX, FORUM_TITLE_MAX, joinForumPost } from "./forum-posts";
import { TagChips } from "./tag-chips";

interface NewForumPostDialogProps {
  conversation: Conversation;
  onClose: () => void;
  onPosted: (messageId: string, goTo: GoTo) => void;
}

const describeFailure = (error: unknown) => errorMessageOr(error, "Couldn't post.");

export function NewForumPostDialog({ conversation, onClose, onPosted }: NewForumPostDialogProps) {
  const engine = useEngine();
  const [title, setTitle] = useState("");
  const [body, setBody] = useState("");
  const [tags, setTags] = useState<readonly string[]>([]);
  const action = useAction(describeFailure);
  const { id, name, guidelines, forumTags } = conversation;

  const post = () => {
    const cleanTitle = cleanPostTitle(title) ?? "";
    const send = async (goTo: GoTo) => {
      const rich = { title: cleanTitle, ...(tags.length > 0 && { tags: [...tags] }) };
      const messageId = await sendText(engine, id, joinForumPost(cleanTitle, body), { rich });
      onClose();
      onPosted(messageId, goTo);
    };
    action.submit(cleanTitle ? null : "Give your post a title.", (left) => wayOut(left, send));
  };
  return (
    <FormDialog
      title={`New post in #${name || "forum"}`}
      wide
      submit={{ label: "Post", busyLabel: "Posting…" }}
      action={action}
      isWritten={tags.length > 0}
      onSubmit={post}
      onClose={onClose}
    >
      {guidelines?.trim() && (
        <section className="forum-view-guidelines" aria-label="Post guidelines">
          <h3>Post guidelines</h3>
          <p dir="auto">{guidelines.trim()}</p>
        </section>
      )}
      <TextField label="Title" value={title} onValue={setTitle} maxLength={FORUM_TITLE_MAX} data-autofocus />
      <TextArea label="Post" rows={6} value={body} onValue={setBody} />
      {forumTags.length > 0 && (
        <fieldset>
          <legend className="field-label">Tags (up to {FORUM_TAGS_MAX})</legend>
          <div className="forum-view-tags">
            <TagChips tags={forumTags} chosen={tags} onChange={setTags} most={FORUM_TAGS_MAX} />
          </div>
        </fieldset>
      )}
    </FormDialog>
  );
}
