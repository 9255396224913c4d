/** The shell's dialogs by kind. Each loads when it first opens. */
import type { ReactNode } from "react";
import { answerPendingLink } from "../application/navigation/pending-links";
import type { ShellDialog } from "../application/navigation/shell-dialogs";
import { lazyDialog } from "../application/ui/dialogs/lazy-dialog";
import { CommunityNotificationsDialog } from "./sidebar/community/community-notifications-dialog";

interface DialogPlace {
  /** The selected community. */
  orgId: string | null;
  onClose: () => void;
}

type DialogTable = {
  readonly [Kind in ShellDialog["kind"]]: (
    dialog: Extract<ShellDialog, { kind: Kind }>,
    place: DialogPlace,
  ) => ReactNode;
};

const SecurityKeyChangedDialog = lazyDialog(async () => ({
  default: (await import("../application/account/keys/security-key-changed-dialog")).SecurityKeyChangedDialog,
}));
const SearchDialog = lazyDialog(() => import("./search/search-dialog"));
const ShortcutsDialog = lazyDialog(() => import("./shortcuts-dialog"));
const NewMessageDialog = lazyDialog(() => import("./new-message-dialog"));
const NewGroupDialog = lazyDialog(() => import("../conversation/groups/new-group-dialog"));
const ConnectionsDialog = lazyDialog(() => import("../people/friends/connections-dialog"));
const MessageRequestsDialog = lazyDialog(() => import("../people/requests/message-requests-dialog"));
const CreateCommunityDialog = lazyDialog(() => import("../discovery/create-community-dialog"));
const JoinCommunityDialog = lazyDialog(() => import("../discovery/join-community-dialog"));
const TemplateDialog = lazyDialog(() => import("../discovery/template-dialog"));
const BrowseChannelsDialog = lazyDialog(() => import("../discovery/browse-channels-dialog"));
const InviteFriendsDialog = lazyDialog(() => import("../community/invitations/invite-friends-dialog"));

/** However the dialog is closed, the link that may have led to it is answered. The page's end closes none. */
const answering = (kind: "invite" | "template", onClose: () => void) => () => {
  answerPendingLink(kind);
  onClose();
};

const DIALOGS: DialogTable = {
  search: (_, { onClose }) => <SearchDialog onClose={onClose} />,
  shortcuts: (_, { onClose }) => <ShortcutsDialog onClose={onClose} />,
  new: (_, { onClose }) => <NewMessageDialog onClose={onClose} />,
  channels: (_, { orgId, onClose }) => orgId && <BrowseChannelsDialog orgId={orgId} onClose={onClose} />,
  identity: ({ userId }, { onClose }) => <SecurityKeyChangedDialog userId={userId} onClose={onClose} />,
  newGroup: (_, { onClose }) => <NewGroupDialog onClose={onClose} />,
  connections: (_, { onClose }) => <ConnectionsDialog onClose={onClose} />,
  requests: (_, { onClose }) => <MessageRequestsDialog onClose={onClose} />,
  communityNotifications: ({ orgId, name }, { onClose }) => (
    <CommunityNotificationsDialog orgId={orgId} name={name} onClose={onClose} />
  ),
  createWorkspace: ({ discord }, { onClose }) => (
    <CreateCommunityDialog discord={discord} onClose={onClose} />
  ),
  joinWorkspace: ({ code }, { onClose }) => (
    <JoinCommunityDialog code={code} onClose={answering("invite", onClose)} />
  ),
  template: ({ code }, { onClose }) => (
    <TemplateDialog code={code} onClose={answering("template", onClose)} />
  ),
  addMembers: ({ orgId = null }, place) => {
    const id = orgId ?? place.orgId;
    return id && <InviteFriendsDialog orgId={id} onClose={place.onClose} />;
  },
};

/** Whoever opens it by its keys types on at once, and the words belong into it. */
export const preloadSearch = SearchDialog.preload;

export function drawDialog(dialog: ShellDialog, place: DialogPlace): ReactNode {
  // The table's types tie each row to its own kind of dialog, which a look-up by name can't follow.
  const draw = DIALOGS[dialog.kind] as (dialog: ShellDialog, place: DialogPlace) => ReactNode;
  return draw(dialog, place);
}
