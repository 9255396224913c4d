/** What the user says of themselves in one community, in place of what they say everywhere. */
import { type ReactNode, useEffect, useId, useState } from "react";
import * as v from "valibot";
import { colour, list, text } from "../../../contract/reading/record";
import { afterAsking } from "../../application/navigation/leaving";
import { errorMessageOr } from "../../application/readable-error";
import {
  shallowEqual,
  useAppState,
  useEngine,
  useServerFeature,
} from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner, FormField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import {
  type CommunityMemberProfile,
  fetchCommunityMemberProfile,
  saveCommunityMemberProfile,
} from "../../people/community-profile";
import { themeBackground } from "../../people/look/profile-theme";
import { THEME_PRESETS } from "./look/theme-presets";
import { useProfileDraft } from "./profile-draft";
import "./community-profile-section.css";

const describeFailure = (failure: unknown) =>
  `${errorMessageOr(failure, "That didn't work. Try again.")} Your draft is kept. Discard it to load the latest version.`;

const WORDS = {
  discard: "Discard draft",
  save: "Apply community profile",
  saving: "Applying…",
};

/**
 * The preset schema and the input fields share these limits, so an imported text can't be longer
 * than one typed by hand.
 */
const LONGEST = { aboutMe: 300, pronouns: 40 } as const;

/** Null follows the global profile. */
const CommunityProfilePreset = v.strictObject({
  aboutMe: v.nullable(text(LONGEST.aboutMe)),
  pronouns: v.nullable(text(LONGEST.pronouns)),
  theme: v.nullable(v.pipe(list(colour, 2), v.minLength(1))),
});
type CommunityProfilePreset = v.InferOutput<typeof CommunityProfilePreset>;

const FIELD_NAMES: Readonly<Record<keyof CommunityProfilePreset, string>> = {
  aboutMe: "Community about me",
  pronouns: "Community pronouns",
  theme: "Community profile theme",
};

/**
 * Fills the gaps of a stored profile when it is read, and is also the whole change that "Reset to
 * global" makes to the draft.
 */
const FOLLOWS_GLOBAL: CommunityProfilePreset = { aboutMe: null, pronouns: null, theme: null };

/**
 * Keeps the chosen community and whether the form below holds a draft, since only this level can
 * hold back a switch that would drop the draft. The form is keyed by community, so each choice
 * mounts a new one and no text carries over from the last.
 */
export function CommunityProfileSection() {
  const isOffered = useServerFeature("community-profiles");
  // The list is copied first because sort works in place and would reorder the app's state. The
  // selector makes a new array each time, so shallowEqual is needed to see that its entries are
  // the same.
  const orgs = useAppState(
    (state) => [...state.orgs].sort((one, other) => one.name.localeCompare(other.name)),
    shallowEqual,
  );
  // Empty until a community is chosen. An id that is no longer among the user's communities draws
  // no form either.
  const [orgId, setOrgId] = useState("");
  const [isWritten, setWritten] = useState(false);
  if (!isOffered || orgs.length === 0) return null;
  const options = orgs.map(({ id, name }) => ({ value: id, label: name }));
  // afterAsking returns a function, hence the second pair of brackets. With a draft the switch
  // goes through it; without one the id is set at once.
  const choose = (id: string) => (isWritten ? afterAsking(() => setOrgId(id))() : setOrgId(id));
  return (
    <Card
      title="Community profile"
      sub="Your global profile is the fallback. Overrides appear only inside the chosen community and follow your global bio privacy. Role name colours stay in control of community names."
    >
      <SelectField
        label="Community"
        value={orgId}
        options={[{ value: "", label: "Choose a community" }, ...options]}
        onValue={choose}
      />
      {orgs.some(({ id }) => id === orgId) && (
        <CommunityProfile key={orgId} orgId={orgId} onWritten={setWritten} />
      )}
    </Card>
  );
}

interface CommunityProfileProps {
  orgId: string;
  /** Hears whether it holds a draft. */
  onWritten: (isWritten: boolean) => void;
}

/**
 * Loads the user's own profile in this community and hands it to the form. A new accountRev
 * fetches it again.
 */
function CommunityProfile({ orgId, onWritten }: CommunityProfileProps) {
  const engine = useEngine();
  const { userId } = engine.device;
  const revision = useAppState((state) => state.accountRev);
  const loaded = useOnlineData(
    () => fetchCommunityMemberProfile(engine, orgId, userId),
    [engine, orgId, userId, revision],
  );
  // The error replaces the form only while there is no data. As long as data is held, the form
  // stays mounted and its draft with it.
  if (!loaded.data) return <p role="status">{loaded.error ?? "Loading community profile…"}</p>;
  return <CommunityProfileForm stored={loaded.data} onSaved={loaded.reload} onWritten={onWritten} />;
}

interface CommunityProfileFormProps extends Pick<CommunityProfileProps, "onWritten"> {
  stored: CommunityMemberProfile;
  /**
   * Called after a successful save, so that the parent fetches the profile again.
   */
  onSaved: () => void;
}

function CommunityProfileForm({ stored, onSaved, onWritten }: CommunityProfileFormProps) {
  const engine = useEngine();
  const { orgId, userId } = stored;
  // This is the shared draft that the details form keeps filling, so the fallback texts follow
  // edits there before they are saved. It may be absent, and then the fallbacks are empty.
  const global = useProfileDraft()?.draft;
  const draft = useDraft({
    stored,
    // The stored values are spread last and win over the nulls. A profile with only pronouns
    // "she/her" gives those pronouns, with aboutMe and theme null.
    read: ({ profile }): CommunityProfilePreset => ({ ...FOLLOWS_GLOBAL, ...profile }),
    load: () => fetchCommunityMemberProfile(engine, orgId, userId),
    // The revision of the profile that the draft is based on goes along with the save. If the save
    // throws, onSaved isn't called and nothing is reloaded.
    save: async (profile, { rev }) => {
      const saved = await saveCommunityMemberProfile(engine, orgId, userId, rev, profile);
      onSaved();
      return saved;
    },
    describe: describeFailure,
  });
  const { value: current, isDirty, change } = draft;
  // The cleanup reports false when the form goes away. Without it the section would go on asking
  // about a draft that no longer exists.
  useEffect(() => {
    onWritten(isDirty);
    return () => onWritten(false);
  }, [onWritten, isDirty]);
  // Only null falls back to the global text; an empty string is an override of its own. With the
  // global text "Hi", null shows "Hi" and "" shows nothing.
  const shownAbout = current.aboutMe ?? global?.aboutMe ?? "";
  const shownPronouns = current.pronouns ?? global?.pronouns ?? "";
  const resetButton = (
    <button type="button" className="button secondary small" onClick={() => change(FOLLOWS_GLOBAL)}>
      Reset to global
    </button>
  );
  return (
    <>
      <DraftForm draft={draft} names={FIELD_NAMES} words={WORDS} actions={resetButton}>
        <Override
          label={FIELD_NAMES.aboutMe}
          value={current.aboutMe}
          onValue={(aboutMe) => change({ aboutMe })}
        >
          {(field) => <textarea {...field} rows={3} maxLength={LONGEST.aboutMe} value={shownAbout} />}
        </Override>
        <Override
          label={FIELD_NAMES.pronouns}
          value={current.pronouns}
          onValue={(pronouns) => change({ pronouns })}
        >
          {(field) => <input {...field} maxLength={LONGEST.pronouns} value={shownPronouns} />}
        </Override>
        <ThemeChoice theme={current.theme} onTheme={(theme) => change({ theme })} />
        <section
          className="community-profile-preview"
          aria-label="Community profile preview"
          style={current.theme ? { borderColor: current.theme[0], borderTopWidth: 6 } : undefined}
        >
          {current.theme && <span className="bar" style={{ background: themeBackground(current.theme) }} />}
          {shownPronouns && <p dir="auto">{shownPronouns}</p>}
          {shownAbout && <p dir="auto">{shownAbout}</p>}
          <small className="faint">
            {Object.values(current).every((value) => value === null)
              ? "Following global profile"
              : "Overrides apply in this community"}
          </small>
        </section>
      </DraftForm>
      <PresetBox current={current} onPreset={change} />
    </>
  );
}

interface OverrideProps {
  label: string;
  value: string | null;
  /**
   * Null hands the field back to the global profile, and any string, even an empty one, overrides
   * it.
   */
  onValue: (value: string | null) => void;
  /**
   * The caller draws the control, so a textarea and an input can share these props. The value
   * isn't among them, because while it is null the caller shows the global text instead.
   */
  children: (field: {
    id: string;
    className: string;
    dir: "auto";
    disabled: boolean;
    onChange: (event: { target: { value: string } }) => void;
  }) => ReactNode;
}

/** A field that shows the global text until it gets one of its own. */
function Override({ label, value, onValue, children }: OverrideProps) {
  // Ties the label of the form field to the control that children draws.
  const id = useId();
  return (
    <FormField id={id} label={label}>
      <label className="check">
        <input
          type="checkbox"
          checked={value === null}
          onChange={(event) => onValue(event.target.checked ? null : "")}
        />
        Use global profile
      </label>
      {children({
        id,
        className: "input",
        dir: "auto",
        disabled: value === null,
        // Clearing the text gives "", not null, so the override stays. Only the checkbox returns
        // to the global profile.
        onChange: (event) => onValue(event.target.value),
      })}
    </FormField>
  );
}

interface ThemeChoiceProps {
  theme: readonly string[] | null;
  onTheme: (theme: string[] | null) => void;
}

/**
 * The draft holds colours rather than a preset's id, so the selected option is worked out from
 * them on each render.
 */
function ThemeChoice({ theme, onTheme }: ThemeChoiceProps) {
  // Colours match only in the same order and spelling: ["#111111", "#222222"] is compared as
  // "#111111,#222222". A null theme gives undefined here, which equals no preset.
  const preset = THEME_PRESETS.find(({ colors }) => colors.join() === theme?.join());
  // The custom option is listed only while a theme is set, so that imported colours that match no
  // preset still have an option to show.
  const options = [
    { value: "", label: "Use global theme" },
    ...THEME_PRESETS.map(({ id, label }) => ({ value: id, label })),
    ...(theme ? [{ value: "custom", label: "Custom imported theme" }] : []),
  ];
  // A preset's id sets its colours and the empty value returns to the global theme. Any other
  // value, such as "custom", leaves the theme as it is.
  const choose = (chosen: string) => {
    const colors = THEME_PRESETS.find(({ id }) => id === chosen)?.colors;
    // Passes a copy, so the draft doesn't hold the array that belongs to the shared preset.
    if (colors) onTheme([...colors]);
    else if (chosen === "") onTheme(null);
  };
  return (
    <SelectField
      label={FIELD_NAMES.theme}
      value={theme ? (preset?.id ?? "custom") : ""}
      options={options}
      onValue={choose}
    />
  );
}

interface PresetBoxProps {
  current: CommunityProfilePreset;
  onPreset: (preset: CommunityProfilePreset) => void;
}

/**
 * The JSON is kept apart from the draft: typing changes nothing until it is read, and an export
 * overwrites whatever was typed.
 */
function PresetBox({ current, onPreset }: PresetBoxProps) {
  const [json, setJson] = useState("");
  const [error, setError] = useState<string | null>(null);
  const read = () => {
    // Broken JSON comes back as a failed result, not as an exception. The object must have exactly
    // the three keys: {"aboutMe": null, "pronouns": "they/them"} fails because theme is missing,
    // even though theme may be null.
    const preset = v.safeParse(v.pipe(v.string(), v.parseJson(), CommunityProfilePreset), json);
    setError(
      preset.success
        ? null
        : "Invalid preset. Use aboutMe, pronouns and theme with valid text and hex colours.",
    );
    // A valid preset has all three keys, so it replaces the whole draft, nulls included. Saving it
    // is still up to the user.
    if (preset.success) onPreset(preset.output);
  };
  return (
    <details className="community-profile-preset">
      <summary>Import or export profile preset</summary>
      <p className="field-hint">
        Only text and one or two hex colours. Treat exported bio text as personal information.
      </p>
      <textarea
        className="input"
        aria-label="Community profile preset JSON"
        dir="ltr"
        rows={5}
        maxLength={2000}
        value={json}
        onChange={(event) => setJson(event.target.value)}
      />
      <ErrorBanner text={error} />
      <div className="community-profile-buttons">
        <button
          type="button"
          className="button secondary small"
          onClick={() => {
            // Picks the three keys by name, since the strict schema would refuse an export with
            // anything else that the stored profile brought into the draft.
            const { aboutMe, pronouns, theme } = current;
            setJson(JSON.stringify({ aboutMe, pronouns, theme }, null, 2));
          }}
        >
          Export preset
        </button>
        <button type="button" className="button secondary small" onClick={read}>
          Preview imported preset
        </button>
      </div>
    </details>
  );
}
