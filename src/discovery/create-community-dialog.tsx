/** Starts a community: from one of the service's templates, or as the plain kind that a simpler service has. */
import { useId, useState } from "react";
import { flushSync } from "react-dom";
import { navigateTo } from "../application/navigation/routes";
import type { DiscordReturn } from "../application/navigation/shell-dialogs";
import { useEngine, useServerFeature } from "../application/state/engine-context";
import { useAsyncData } from "../application/ui/data/async-data";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { DialogForm, FormButtons, FormDialog } from "../application/ui/dialogs/form-dialog";
import { ChoiceCards } from "../application/ui/forms/choice-cards";
import { TextField } from "../application/ui/forms/forms";
import { NameField } from "../application/ui/forms/name-field";
import { SkeletonRows } from "../application/ui/skeleton";
import { Tabs } from "../application/ui/tabs";
import { openCommunity } from "../community/open-community";
import { COMMUNITY_KINDS } from "../community/settings/community-kinds";
import { useCreation } from "./creation";
import { DiscordImportDialog } from "./import/discord-import-dialog";
import { DEFAULT_STARTER, starterChoice, starterLayout } from "./starter-texts";
import { TemplateLinkField, useTemplateLink } from "./template-link-field";
import { fetchCommunityTemplates } from "./templates-api";
import "./create-community-dialog.css";

/**
 * Both limits apply to the inputs as maxLength, in the full and in the simple dialog alike.
 */
const LONGEST_NAME = 80;
const LONGEST_DESCRIPTION = 500;

interface CreateCommunityDialogProps {
  /** Somebody comes back from Discord to go on with an import. */
  discord?: DiscordReturn;
  onClose: () => void;
}

/**
 * The choice is made between two components rather than inside one, so each keeps its own hooks
 * and state. A return from Discord matters to the full dialog only; the simple one is given just
 * onClose.
 */
export default function CreateCommunityDialog(props: CreateCommunityDialogProps) {
  const withChannels = useServerFeature("community-channels");
  return withChannels ? <StartCommunityDialog {...props} /> : <SimpleDialog onClose={props.onClose} />;
}

const SUBMIT = { label: "Create community", busyLabel: "Creating…" };

/**
 * These ids are sent as the visibility, and those of JOINABLE as the joinPolicy. "as const" keeps
 * them literal, so that the setters of the narrow state types accept them.
 */
const FINDABLE = [
  { id: "private", label: "Only people I invite" },
  { id: "public", label: "Listed in Discover" },
] as const;
const JOINABLE = [
  { id: "invite", label: "With an invitation" },
  { id: "open", label: "Anyone" },
] as const;

/**
 * The ids double as keys of HEADS, so a new way needs a title and a subtitle there as well.
 */
const WAYS = [
  { id: "new", label: "New community" },
  { id: "discord", label: "Import from Discord" },
] as const;

const HEADS = {
  new: {
    title: "Start a community",
    subtitle: "Your place to hang out with friends, your team or your fans.",
  },
  discord: {
    title: "Import from Discord",
    subtitle: "Channels, categories, roles, emoji and the icon come over. People join with an invitation.",
  },
};

/**
 * All fields are held here, above the two ways, so a look at the import tab and back loses nothing
 * that was typed or chosen.
 */
function StartCommunityDialog({ discord, onClose }: CreateCommunityDialogProps) {
  const formId = useId();
  const withImport = useServerFeature("discord-import");
  // The prop counts for the first render only: a return from Discord opens on the import, and from
  // then on the tabs decide.
  const [chosen, setWay] = useState<"new" | "discord">(discord ? "discord" : "new");
  // Without the import feature the way is "new" whatever the state says. Even a dialog opened with
  // a Discord return then shows the plain form, and no tabs.
  const way = withImport ? chosen : "new";
  const withTemplates = useServerFeature("community-templates");
  const withLinks = useServerFeature("template-links");
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  // Starts out with a valid choice, so something can be sent before the list of templates has
  // loaded, or if it never does.
  const [template, setTemplate] = useState(DEFAULT_STARTER);
  const [visibility, setVisibility] = useState<"private" | "public">("private");
  const [joinPolicy, setJoinPolicy] = useState<"invite" | "open">("invite");
  const link = useTemplateLink();
  const { action, submit } = useCreation(({ id }) => {
    onClose();
    openCommunity(id);
  });
  // Builds the form from the present state. A service without templates gets no template key at
  // all, because spreading false adds nothing. The join policy counts only for a listed community:
  // with "open" chosen and the visibility then set back to "private", "invite" is sent.
  const create = () =>
    submit({
      name,
      description,
      kind: "community",
      ...(withTemplates && { template }),
      visibility,
      joinPolicy: visibility === "public" ? joinPolicy : "invite",
    });
  // The footer's button lies outside the form and is tied to it by formId, so Enter and the button
  // both end in the same onSubmit. That looks at the link field first: if anything but blanks is
  // in it, the link is opened and nothing is created, so no name is needed. Otherwise create runs.
  return (
    <ModalDialog
      {...HEADS[way]}
      wide
      staysOnMoves={way === "discord"}
      // The import takes the place of the fields.
      isWritten={name !== "" || description !== ""}
      footer={way === "new" && <FormButtons formId={formId} submit={SUBMIT} busy={action.busy} />}
      onClose={onClose}
    >
      {withImport && (
        <div className="create-community-dialog-ways">
          <Tabs label="How to start" tabs={WAYS} chosen={way} onChoose={setWay} />
        </div>
      )}
      {way === "discord" ? (
        <DiscordImportDialog returned={discord ?? null} onClose={onClose} />
      ) : (
        <DialogForm id={formId} error={action.error} onSubmit={link.typed.trim() ? link.open : create}>
          <NameFields {...{ name, setName, description, setDescription }} placeholder="Dhaka Makers" />
          {withTemplates && <StarterField chosen={template} onChoose={setTemplate} />}
          {withLinks && <TemplateLinkField link={link} />}
          <ChoiceCards
            label="Who can find it"
            choices={FINDABLE}
            chosen={visibility}
            onChoose={setVisibility}
          />
          {visibility === "public" && (
            <ChoiceCards
              label="Who can join"
              choices={JOINABLE}
              chosen={joinPolicy}
              onChoose={setJoinPolicy}
            />
          )}
        </DialogForm>
      )}
    </ModalDialog>
  );
}

interface StarterFieldProps {
  chosen: string;
  onChoose: (id: string) => void;
}

/**
 * Shows placeholders while loading, nothing if there is no list afterwards, and else the cards
 * with a line on the layout of the chosen one. The choice itself belongs to the parent, which
 * sends it in each of these cases.
 */
function StarterField({ chosen, onChoose }: StarterFieldProps) {
  const engine = useEngine();
  const { data: starters, loading } = useAsyncData(() => fetchCommunityTemplates(engine), [engine]);
  // Without the list the service still knows what the choice stands for.
  if (!starters) return loading ? <SkeletonRows count={3} of="people" /> : null;
  // The chosen id needn't be in the list that the service gives. The layout line is then left out
  // and the cards still show.
  const starter = starters.find(({ id }) => id === chosen);
  return (
    <div className="field">
      <ChoiceCards
        label="Start with"
        choices={starters.map(starterChoice)}
        chosen={chosen}
        onChoose={onChoose}
      />
      {starter && <p className="field-hint">{starterLayout(starter)}</p>}
    </div>
  );
}

interface NameFieldsProps {
  name: string;
  setName: (name: string) => void;
  description: string;
  setDescription: (description: string) => void;
  placeholder: string;
}

/**
 * Used by both dialogs and without state of its own, so the name and description live wherever the
 * caller keeps them. Only the example in the empty name field differs.
 */
function NameFields(props: NameFieldsProps) {
  return (
    <>
      <NameField
        label="Name"
        placeholder={props.placeholder}
        maxLength={LONGEST_NAME}
        autoComplete="off"
        value={props.name}
        onValue={props.setName}
        data-autofocus
      />
      <TextField
        label="Description (optional)"
        maxLength={LONGEST_DESCRIPTION}
        autoComplete="off"
        value={props.description}
        onValue={props.setDescription}
      />
    </>
  );
}

/**
 * Keyed by the kind, so the note changes along with the cards that choose it.
 */
const NOTES = {
  team: "A community holds your organisation's channels, branches and teams. You'll be its owner and can invite people next.",
  community:
    "It starts with #welcome, #announcements, #general, #introductions and a lounge to talk in. You'll run it and can invite people next.",
};

/**
 * For a service without community channels. It asks for a name, a description and, where the
 * service knows kinds, what the community is for. Afterwards it leads on to the invitations
 * instead of stopping at the new community.
 */
function SimpleDialog({ onClose }: Pick<CreateCommunityDialogProps, "onClose">) {
  const withKinds = useServerFeature("communities");
  // Stays "team" where the cards aren't shown, since nothing else sets it.
  const [kind, setKind] = useState<"team" | "community">("team");
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  const { action, submit } = useCreation(({ id }) => {
    // The order counts: the dialog closes, the community opens, and the invitations come last.
    // Without flushSync React could batch the two moves into one render, and the community would
    // not be drawn in between.
    onClose();
    // Drawn at once: the invitations open above it, and closing them leads back there.
    flushSync(() => openCommunity(id));
    navigateTo({ section: "workspace", workspacePage: "invitations" });
  });
  return (
    <FormDialog
      title={kind === "community" ? "Start a community" : "Create a community"}
      submit={SUBMIT}
      action={action}
      onSubmit={() => submit({ name, description, kind })}
      onClose={onClose}
    >
      {withKinds && (
        <ChoiceCards label="What is it for?" choices={COMMUNITY_KINDS} chosen={kind} onChoose={setKind} />
      )}
      <p className="muted">{NOTES[kind]}</p>
      <NameFields
        {...{ name, setName, description, setDescription }}
        placeholder={kind === "community" ? "Dhaka Makers" : "Acme Inc."}
      />
    </FormDialog>
  );
}
