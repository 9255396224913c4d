import { useState } from "react";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner, submitForm, TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { SelectField } from "../../application/ui/forms/select-field";
import { type GoTo, goThere } from "../../application/ui/keys/message-boxes";
import { Card, Fields } from "../../application/ui/settings/settings-card";
import type { OrgDetail } from "../org-records";
import { accessKindsFor, accessOfKind, type ChannelAccess } from "./channel-access";
import { createCommunityChannel, type NewChannel } from "./channels-api";

const LONGEST_TOPIC = 250;

interface NewChannelFormProps {
  detail: OrgDetail;
  onCreated: () => void;
}

/** For the whole community, or one of its branches or teams. */
export function NewChannelForm({ detail, onCreated }: NewChannelFormProps) {
  const engine = useEngine();
  const action = useAction();
  const once = useSameRequest();
  const withVoice = useServerFeature("voice-rooms");
  const places = placesFor(detail);
  const [chosenPlace, setPlace] = useState<string | null>(null);
  const [name, setName] = useState("");
  const [topic, setTopic] = useState("");
  const [kind, setKind] = useState<ChannelAccess["value"]>("PUBLIC");
  const [voice, setVoice] = useState(false);
  const place = places.find(({ value }) => value === chosenPlace) ?? places[0];

  const tickVoice = (isTicked: boolean) => {
    setVoice(isTicked);
    if (isTicked && kind === "ANNOUNCEMENT") setKind("PUBLIC");
  };
  const create = async (goTo: GoTo) => {
    if (!place) return;
    const form: NewChannel = { name, topic, kind, voice, ...scopeOf(place.value) };
    const { id } = await once(form, (requestId) =>
      createCommunityChannel(engine, detail.org.id, form, requestId),
    );
    setName("");
    setTopic("");
    setVoice(false);
    onCreated();
    goTo({ section: "home", conversationId: id });
  };
  const label = voice ? "Create voice room" : "Create channel";
  return (
    <Card title="New channel">
      <form
        className="forms-step"
        noValidate
        onSubmit={(event) => submitForm(event, () => name.trim() && void action.run(() => goThere(create)))}
      >
        <Fields>
          {place && <SelectField label="For" value={place.value} options={places} onValue={setPlace} />}
          <SelectField label="Access" value={kind} options={accessKindsFor({ voice })} onValue={setKind} />
        </Fields>
        <NameField
          label="Name"
          value={name}
          onValue={setName}
          maxLength={CHANNEL_LIMITS.name}
          placeholder="e.g. design-reviews"
          autoComplete="off"
          dir="auto"
        />
        <TextField
          label="Topic (optional)"
          value={topic}
          onValue={setTopic}
          maxLength={LONGEST_TOPIC}
          dir="auto"
        />
        {withVoice && (
          <label className="check">
            <input type="checkbox" checked={voice} onChange={(event) => tickVoice(event.target.checked)} />
            Voice room: people drop into its call from Home, without anyone being rung
          </label>
        )}
        <p className="faint">{accessOfKind(kind).help}</p>
        {!place && (
          <p className="faint">
            You look after nothing here that a channel could be for. In the sidebar, categories that you may
            add to have a plus beside their name.
          </p>
        )}
        <ErrorBanner text={action.error} />
        <button
          type="submit"
          className="button channels-page-create"
          disabled={action.busy || !name.trim() || !place}
        >
          {action.busy ? "Creating…" : label}
        </button>
      </form>
    </Card>
  );
}

function placesFor({ permissions, branches, teams }: OrgDetail): { value: string; label: string }[] {
  const managed = ({ canManage }: { canManage: boolean }) => canManage;
  return [
    ...(permissions.canManageOrg ? [{ value: "ORG:", label: "The whole community" }] : []),
    ...branches.filter(managed).map(({ id, name }) => ({ value: `BRANCH:${id}`, label: `Branch: ${name}` })),
    ...teams.filter(managed).map(({ id, name }) => ({ value: `TEAM:${id}`, label: `Team: ${name}` })),
  ];
}

function scopeOf(place: string): Pick<NewChannel, "scope" | "scopeId"> {
  const colon = place.indexOf(":");
  const scope = place.slice(0, colon);
  return {
    scope: scope === "BRANCH" || scope === "TEAM" ? scope : "ORG",
    scopeId: place.slice(colon + 1) || null,
  };
}
