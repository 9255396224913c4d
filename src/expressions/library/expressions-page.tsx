/** The emoji and stickers of one community, where those who look after them add, rename and remove them. */
import { Pencil, Trash2 } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import {
  type CustomExpression,
  type ExpressionKind,
  USUAL_LIMITS,
} from "../../../contract/communities/expression-records";
import { ensureUser } from "../../application/engine/connection/people";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { useQuestion } from "../../application/ui/dialogs/question";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import type { OrgDetail } from "../../community/org-records";
import { holdsPermission } from "../../community/permissions/access";
import { getDateFormatters } from "../../i18n/dates";
import { RenameExpressionDialog, UploadExpressionDialog } from "./expression-dialogs";
import { CustomExpressionImage } from "./expression-image";
import {
  deleteExpression,
  expressionsOfKind,
  fetchCommunityExpressions,
  useCommunityExpressions,
} from "./expression-lists";
import "./expressions-page.css";

/**
 * Passed for stickers too, but the image component ignores it there and leaves their size to the
 * stylesheet.
 */
const EMOJI_SIZE = 28;

/**
 * One card each, in this order. The kind also picks the limit and the expressions that belong to
 * the card.
 */
const SECTIONS: readonly { kind: ExpressionKind; name: string; sub: string }[] = [
  {
    kind: "emoji",
    name: "Emoji",
    sub: "Members use them in this community's channels, in messages and as reactions.",
  },
  { kind: "sticker", name: "Stickers", sub: "Sent on their own, shown large." },
];

/**
 * Shows the cached list and starts a reload on opening. Uploads, renames and removals renew that
 * same cache, so nothing has to be handed back to the page when one of them is done.
 */
export default function ExpressionsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const orgId = detail.org.id;
  // What it brings isn't read from here but through the cache below; this value supplies the
  // loading state and the error.
  const newest = useOnlineData(() => fetchCommunityExpressions(engine, orgId, true), [engine, orgId]);
  // Every change brings a new list there.
  const list = useCommunityExpressions(orgId);
  // One action serves both cards: a removal under way disables the remove buttons of emoji and
  // stickers alike, and its error shows in the banner at the top.
  const action = useAction();
  const canManage = holdsPermission(detail.permissions, "expressions.manage");
  // The usual limits stand in until the list has brought the community's own.
  const limits = list?.limits ?? USUAL_LIMITS;
  return (
    <PageFrame title={title}>
      <ErrorBanner text={action.error ?? (list && newest.error)} />
      {SECTIONS.map(({ kind, name, sub }) => {
        // Empty while the list is unknown, so the title counts 0 until then. With 3 emoji and a
        // limit of 3 it ends in 3/3, and the upload button is disabled.
        const expressions = list ? expressionsOfKind(list, kind) : [];
        return (
          <Card
            key={kind}
            title={`${name} · ${expressions.length}/${limits[kind]}`}
            sub={sub}
            actions={
              canManage && (
                <UploadButton orgId={orgId} kind={kind} disabled={expressions.length >= limits[kind]} />
              )
            }
          >
            <Loaded from={{ ...newest, data: list }}>
              {() => <Expressions expressions={expressions} action={canManage ? action : null} />}
            </Loaded>
          </Card>
        );
      })}
    </PageFrame>
  );
}

interface UploadButtonProps {
  orgId: string;
  kind: ExpressionKind;
  disabled: boolean;
}

function UploadButton({ orgId, kind, disabled }: UploadButtonProps) {
  // The chosen file doubles as the sign that the dialog is open. Closing sets it to null and
  // unmounts the dialog, so the next file starts with a fresh one.
  const [file, setFile] = useState<File | null>(null);
  return (
    <>
      <FileButton accept="image/*" disabled={disabled} onFile={setFile}>
        Upload
      </FileButton>
      {file && <UploadExpressionDialog orgId={orgId} kind={kind} file={file} onClose={() => setFile(null)} />}
    </>
  );
}

interface ExpressionsProps {
  expressions: readonly CustomExpression[];
  /** Null for members, who only look. */
  action: Action | null;
}

/**
 * Lists one kind, with rename and remove buttons if an action was given. The dialog and the
 * question are kept once for the whole list rather than in each row.
 */
function Expressions({ expressions, action }: ExpressionsProps) {
  const engine = useEngine();
  // The record as it was when its button was pressed; null while no rename dialog is open.
  const [renamed, setRenamed] = useState<CustomExpression | null>(null);
  const question = useQuestion();
  if (expressions.length === 0) return <p className="faint">None yet.</p>;
  // Asks first and deletes only once confirmed. The deletion runs through the page's action, whose
  // busy state disables the buttons and whose error the page shows.
  const remove = (expression: CustomExpression) => {
    const text = `No member can use it any more. In messages already sent, :${expression.name}: shows in its place.`;
    question.ask({ title: `Remove :${expression.name}:?`, text, confirm: "Remove", danger: true }, () => {
      // The optional call satisfies the type: remove buttons aren't rendered without an action.
      void action?.run(() => deleteExpression(engine, expression));
    });
  };
  return (
    <>
      <SettingList>
        {expressions.map((expression) => (
          <Row key={expression.id} expression={expression}>
            {action && (
              <>
                <button
                  type="button"
                  className="icon-button"
                  aria-label={`Rename :${expression.name}:`}
                  onClick={() => setRenamed(expression)}
                >
                  <Pencil size={18} aria-hidden />
                </button>
                <button
                  type="button"
                  className="icon-button"
                  aria-label={`Remove :${expression.name}:`}
                  disabled={action.busy}
                  onClick={() => remove(expression)}
                >
                  <Trash2 size={18} aria-hidden />
                </button>
              </>
            )}
          </Row>
        ))}
      </SettingList>
      {question.ui}
      {renamed && <RenameExpressionDialog expression={renamed} onClose={() => setRenamed(null)} />}
    </>
  );
}

function Row({ expression, children }: { expression: CustomExpression; children: ReactNode }) {
  const { id, kind, name, sha256, animated, createdBy, createdAt } = expression;
  // Null both for a record without a creator and while the name isn't known; the hint then reads
  // "Added" and the date, and gains the name once it arrives.
  const creator = useNameOf(createdBy ?? null);
  const date = getDateFormatters().fullDate.format(createdAt);
  const isSticker = kind === "sticker";
  return (
    <Setting
      icon={
        <span className={isSticker ? "expressions-page-picture large" : "expressions-page-picture"}>
          <CustomExpressionImage id={id} name={name} sha256={sha256} size={EMOJI_SIZE} sticker={isSticker} />
        </span>
      }
      title={`:${name}:`}
      hint={`${creator ? `Added by ${creator} ${date}` : `Added ${date}`}${animated ? " · animated" : ""}`}
    >
      {children}
    </Setting>
  );
}

/**
 * Asks for the user in an effect and reads the name from the state, so the row renders at once and
 * again when the record comes in.
 */
function useNameOf(userId: string | null): string | null {
  const engine = useEngine();
  useEffect(() => {
    if (userId) void ensureUser(engine, userId);
  }, [engine, userId]);
  return useAppState(({ users, me }) => {
    if (userId === null) return null;
    // The user's own name comes from their own record, not from the list of users. A missing
    // record gives null, not undefined.
    return (userId === me?.userId ? me.displayName : users[userId]?.displayName) ?? null;
  });
}
