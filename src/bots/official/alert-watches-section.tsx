/** Whose new videos are posted, and where. */
import { useState } from "react";
import { OFFICIAL_BOT_LIMITS } from "../../../contract/bots/official/bot-settings";
import { ALERT_PLACEHOLDERS } from "../../../contract/bots/official/bot-texts";
import { VIDEO_SITE } from "../../../contract/bots/official/video-source";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { type Action, useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { listCommunityChannelRows } from "../../community/channels/channel-tree";
import { knownRoles } from "../../community/roles/known-roles";
import {
  type AlertWatch,
  addAlertWatch,
  alertWatches,
  type NewWatch,
  removeAlertWatch,
} from "./alert-watches-api";
import { describeOfficialBotError, validateYouTubeSource } from "./bot-words";
import { BotSettingField, ChannelPicker, PlaceholderChips, RolePicker, TextLines } from "./setting-fields";
import "./alert-watches-section.css";

/**
 * Lists the watches of a community and lets somebody add or remove one. The list, the limit and
 * the default message come from one cached reply, and both kinds of change go through the same
 * path: send the request, then refresh that cache, within one action whose busy state and error
 * the whole section shares. The form keeps its own fields and checks them before anything is sent,
 * then hands the section a finished watch. Once the limit is reached, a sentence takes the place
 * of the form.
 */
export function AlertWatchesSection({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const known = useServedData(alertWatches, orgId);
  const action = useAction(describeOfficialBotError);
  // Goes up by one with each channel that was added and serves as the form's key: going from 0 to
  // 1 makes React mount a new form, which is how its fields are emptied.
  const [added, setAdded] = useState(0);
  // Gives back a function and starts nothing itself, so that the action can run it. As the refresh
  // is awaited too, the action isn't over until the list has been asked for again.
  const change = (step: () => Promise<unknown>) => async () => {
    await step();
    // Not reached if the step throws: a refused change leaves the cached list alone.
    await alertWatches(engine).refresh(orgId);
  };
  // Also starts nothing when called: the form calls this with a watch while it still may have a
  // problem to report.
  const add = (watch: NewWatch) =>
    change(async () => {
      await addAlertWatch(engine, orgId, watch);
      // Comes after the request, so a refused channel leaves the key as it was and the person
      // keeps what they typed.
      setAdded(added + 1);
    });
  // An error of the last change goes before an error of loading the list, as the first is about
  // what the person has just done.
  return (
    <Loaded from={known}>
      {({ watches, limit, defaultMessage }) => (
        <section className="alert-watches-section" aria-label="YouTube channels">
          <h3>
            YouTube channels · {watches.length} of {limit}
          </h3>
          <p className="faint">Checked every 10 minutes; only uploads after you add a channel are posted.</p>
          {watches.length > 0 && (
            <ul>
              {watches.map((watch) => (
                <li key={watch.id}>
                  <Watch orgId={orgId} watch={watch} />
                  <RemoveButton
                    label={`Stop following ${watch.creator}`}
                    disabled={action.busy}
                    onClick={() => void action.run(change(() => removeAlertWatch(engine, orgId, watch.id)))}
                  />
                </li>
              ))}
            </ul>
          )}
          {watches.length >= limit ? (
            <p>That's as many as a community can follow.</p>
          ) : (
            <NewWatchForm
              // An empty form follows each channel that was added.
              key={added}
              orgId={orgId}
              defaultMessage={defaultMessage}
              action={action}
              onAdd={add}
            />
          )}
          <ErrorBanner text={action.error ?? known.error} />
        </section>
      )}
    </Loaded>
  );
}

/**
 * Sums up one watch in words. The watch itself holds ids, so the names of its channel and role are
 * looked up here and follow a rename.
 */
function Watch({ orgId, watch }: { orgId: string; watch: AlertWatch }) {
  const { creator, source, channelId, roleId, message } = watch;
  // Undefined when the community's rows have no such channel, which is then called deleted below.
  const channel = useAppState(
    (state) => listCommunityChannelRows(state, orgId).find(({ id }) => id === channelId)?.name,
  );
  const { value } = useServed(knownRoles, orgId);
  // An archived role counts as deleted. This text is also the result when no role is set or the
  // roles aren't loaded yet, so it must not be shown without the check on the next line.
  const role = value?.roles.find(({ id, archived }) => id === roleId && !archived)?.name ?? "a deleted role";
  // Falsy without a role, and falsy until the roles have loaded: otherwise an existing role would
  // be called deleted for a moment.
  const pings = roleId && value && `pings @${role}`;
  const about = [`#${channel ?? "a deleted channel"}`, pings, message && "own line"];
  return (
    <span className="two-lines">
      <strong>
        <bdi>{creator}</bdi> <span className="faint">{source}</span>
      </strong>
      <small>
        <Facts of={about} />
      </small>
    </span>
  );
}

interface NewWatchFormProps {
  orgId: string;
  defaultMessage: string;
  action: Action;
  /**
   * Takes the watch and returns the step that sends it; calling this alone sends nothing.
   */
  onAdd: (watch: NewWatch) => () => Promise<void>;
}

/**
 * Nothing in here clears the fields after an add. They live as long as the form is mounted, and
 * the section mounts a new one by its key.
 */
function NewWatchForm({ orgId, defaultMessage, action, onAdd }: NewWatchFormProps) {
  const [source, setSource] = useState("");
  const [channelId, setChannelId] = useState<string | null>(null);
  const [roleId, setRoleId] = useState<string | null>(null);
  const [message, setMessage] = useState("");
  const add = () => {
    // One problem at a time: the source is judged first, and a missing channel is mentioned once
    // the source can be read.
    const problem = validateYouTubeSource(source) ?? (channelId ? null : "Pick the channel to post in.");
    // The empty channel id only satisfies the type. Without a channel there is a problem set
    // above, which is submitted along with the watch.
    const watch = { source: source.trim(), channelId: channelId ?? "", roleId };
    // A message of nothing but spaces becomes null, which is how a watch says that it has no words
    // of its own and the default message applies.
    action.submit(problem, onAdd({ ...watch, message: message.trim() || null }));
  };
  return (
    <BotSettingField
      label="Follow a channel"
      hint="Empty: Vantro's line. {creator} the channel's name, {title} the video, {url} its link, {role} the ping."
    >
      <input
        className="input"
        dir="ltr"
        spellCheck={false}
        aria-label="YouTube channel link or @handle"
        placeholder={`${VIDEO_SITE}/@channel`}
        value={source}
        onChange={(event) => setSource(event.target.value)}
      />
      <ChannelPicker
        orgId={orgId}
        label="Post in"
        value={channelId}
        none="Post in…"
        onChange={setChannelId}
      />
      <RolePicker orgId={orgId} label="Ping role" value={roleId} none="No ping" onChange={setRoleId} />
      <TextLines
        label="Alert message"
        placeholder={defaultMessage}
        longest={OFFICIAL_BOT_LIMITS.alertMessage}
        value={message}
        onChange={setMessage}
      />
      <PlaceholderChips placeholders={ALERT_PLACEHOLDERS} />
      <button
        type="button"
        className="button small alert-watches-section-add"
        disabled={action.busy}
        onClick={add}
      >
        Add
      </button>
    </BotSettingField>
  );
}
