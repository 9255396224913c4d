/** What people read about the user everywhere: name, bio, links and so on. Nothing is saved before they say so. */
import { type InputHTMLAttributes, useEffect } from "react";
import type { ProfileLink } from "../../../contract/people/people-records";
import { rename } from "../../application/api/account-api";
import type { Engine } from "../../application/engine/engine";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import type { AsyncData } from "../../application/ui/data/async-data";
import { Loaded } from "../../application/ui/data/loaded";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { intoNewFields } from "../../application/ui/forms/new-fields";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { TextArea } from "../../application/ui/forms/text-area";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { Card, Fields } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import { fetchOwnUser, type OwnUser, updateOwnUser } from "../../people/own-user";
import { useProfileDraft } from "./profile-draft";
import { changesOf, formOf, MOST_LINKS, type ProfileForm, problemOf, SAMPLE_PHONE } from "./profile-form";
import "./details-card.css";

/**
 * Limits the text area and is also what its count of characters left starts from.
 */
const LONGEST_ABOUT_ME = 300;

const FIELD_NAMES: Readonly<Record<keyof ProfileForm, string>> = {
  displayName: "Display name",
  username: "Username",
  firstName: "First name",
  lastName: "Last name",
  pronouns: "Pronouns (optional)",
  statusText: "Bio",
  aboutMe: "About me",
  links: "Links",
  birthday: "Birthday",
  phone: "Phone",
};

const WORDS = {
  discard: "Reset unsaved changes",
  save: "Save changes",
  overtaken:
    "Your profile changed on another device. Your draft is kept. Reload the latest profile before applying it.",
  takeTheirs: "Reload latest profile",
};

/**
 * The attributes of one plain text input, and the form value it edits. Links and aboutMe are left
 * out because they have components of their own; links isn't even a string.
 */
interface Field extends InputHTMLAttributes<HTMLInputElement> {
  key: Exclude<keyof ProfileForm, "links" | "aboutMe">;
}

/**
 * They are drawn in this order.
 */
const NAMES: readonly Field[] = [
  { key: "displayName", maxLength: 80, dir: "auto" },
  { key: "username", maxLength: 24, autoComplete: "off", spellCheck: false },
  { key: "firstName", maxLength: 40, autoComplete: "given-name", dir: "auto" },
  { key: "lastName", maxLength: 40, autoComplete: "family-name", dir: "auto" },
];

const PRONOUNS: Field = { key: "pronouns", maxLength: 40, placeholder: "e.g. she/her", dir: "auto" };

const BIO: Field = { key: "statusText", maxLength: 140, placeholder: "What are you up to?", dir: "auto" };

const PRIVATE: readonly Field[] = [
  { key: "birthday", placeholder: "YYYY-MM-DD or --MM-DD" },
  { key: "phone", type: "tel", autoComplete: "tel", placeholder: SAMPLE_PHONE },
];

const USERNAME_HELD =
  "When you change your username, the old one stays yours for 7 days, so you can take it back; then anyone can have it. You can change it once an hour.";
const USERNAME_FREED =
  "Changing your username frees the old one: links, mentions and addresses that used it stop working. You can change it once an hour.";

/**
 * The profile is loaded by the parent, and its reload is passed down for use after a save. The
 * banner gets an error only while there is data, so it tells of a failed reload and not of a
 * failed first load.
 */
export function DetailsCard({ own }: { own: AsyncData<OwnUser> }) {
  return (
    <Card
      title="About you"
      sub={
        <>
          The name, details and story people see on your profile.
          <br />
          Profile details update your global profile when you choose Save changes. Photo changes save
          immediately.
        </>
      }
    >
      <Loaded from={own}>{(user) => <Details user={user} reload={own.reload} />}</Loaded>
      <ErrorBanner text={own.data && own.error} />
    </Card>
  );
}

/**
 * Edits a draft of the loaded profile. Each keystroke goes through change into the draft and, by
 * way of usePreviewOf, into the shared preview; the server hears of it only in save.
 */
function Details({ user, reload }: { user: OwnUser; reload: () => void }) {
  const engine = useEngine();
  const hasPronouns = useServerFeature("pronouns");
  const hasLinks = useServerFeature("profile-links");
  const holdsUsernames = useServerFeature("username-holds");
  const draft = useDraft({
    stored: user,
    read: formOf,
    load: () => fetchOwnUser(engine),
    // The order matters: the profile is saved first, then the account is renamed, then the parent
    // reloads. If updateOwnUser throws, neither of the others happens and the draft's base stays
    // as it was.
    save: async (form, base) => {
      // These are the same two flags that decide below whether the pronouns, About me and links
      // fields are shown.
      const saved = await updateOwnUser(engine, changesOf(form, base, { hasPronouns, hasLinks }));
      // Compares the name in the server's answer with the one before the edit, so the account gets
      // the name as it was stored. From "Ann" to "Anna" renames it, while a new bio alone does
      // not.
      if (saved.displayName !== base.displayName) await renameAccount(engine, saved.displayName);
      reload();
      return saved;
    },
  });
  const { value: form, change } = draft;
  usePreviewOf(form);

  // Draws one text field for each entry. The key is taken out of the spread, as it serves as
  // React's key, picks the label and value, and names the changed property: typing in the bio
  // calls change({ statusText: text }). An empty list draws nothing, which is how pronouns are
  // hidden.
  const fields = (list: readonly Field[]) =>
    list.map(({ key, ...field }) => (
      <TextField
        key={key}
        {...field}
        label={FIELD_NAMES[key]}
        value={form[key]}
        onValue={(text) => change({ [key]: text })}
      />
    ));
  // An empty display name passes on an empty problem without asking problemOf. Otherwise the form
  // is checked against the profile as last loaded.
  return (
    <DraftForm
      draft={draft}
      names={FIELD_NAMES}
      problem={form.displayName === "" ? "" : problemOf(form, user)}
      words={WORDS}
    >
      <Fields>
        {fields(NAMES)}
        {fields(hasPronouns ? [PRONOUNS] : [])}
      </Fields>
      {fields([BIO])}
      {hasLinks && <AboutMe value={form.aboutMe} onValue={(aboutMe) => change({ aboutMe })} />}
      {hasLinks && <Links links={form.links} onChange={(links) => change({ links })} />}
      {fields(PRIVATE)}
      <p className="field-hint">
        {holdsUsernames ? USERNAME_HELD : USERNAME_FREED} Who sees each field is set under Privacy & security.
      </p>
    </DraftForm>
  );
}

/** The profile is saved by then, so this can't fail the save. Devices that sign in with their key have no account. */
async function renameAccount(engine: Engine, name: string): Promise<void> {
  if (!engine.device.account) return;
  // A failure becomes a notice and the promise still resolves, so the save goes on to its reload,
  // which starts only after this attempt has ended.
  await rename(engine, name).catch((failure) =>
    engine.notice("error", errorMessageOr(failure, "Your account still has its old name.")),
  );
}

/**
 * Copies four of the form's values into the shared profile draft, where the community section
 * finds its fallback about me and pronouns.
 */
function usePreviewOf({ displayName, username, pronouns, aboutMe }: ProfileForm): void {
  // Without a shared draft this is undefined, and the effect does nothing.
  const update = useProfileDraft()?.update;
  // Depends on the single strings and not on the form object, so edits to other fields, such as
  // the phone, don't update the preview.
  useEffect(() => {
    update?.({ displayName, username, pronouns, aboutMe });
  }, [update, displayName, username, pronouns, aboutMe]);
}

/**
 * The count follows the text as it is typed: "abc" leaves 297. It counts UTF-16 units, so many
 * emoji take two or more.
 */
function AboutMe({ value, onValue }: { value: string; onValue: (text: string) => void }) {
  return (
    <TextArea
      label={FIELD_NAMES.aboutMe}
      hint={`${LONGEST_ABOUT_ME - value.length} left`}
      rows={4}
      maxLength={LONGEST_ABOUT_ME}
      placeholder="Say something about yourself."
      value={value}
      onValue={onValue}
    />
  );
}

interface LinksProps {
  links: readonly ProfileLink[];
  /**
   * Gets the whole new list, never a single changed link.
   */
  onChange: (links: readonly ProfileLink[]) => void;
}

/**
 * Keeps no links of its own; each edit, removal or addition builds a new array for the draft. The
 * add button goes away once MOST_LINKS is reached.
 */
function Links({ links, onChange }: LinksProps) {
  // Links have no id. With the index as key, removing a link in the middle would pass its input
  // elements, and the focus in them, to the next one.
  const keys = useRowKeys(links);
  // Replaces one link and keeps the others as the same objects. With three links, change(1, { url
  // }) gives the second a new address and keeps its label.
  const change = (index: number, patch: Partial<ProfileLink>) =>
    onChange(links.map((link, at) => (at === index ? { ...link, ...patch } : link)));
  return (
    <fieldset className="field" aria-label="Links">
      <span className="field-label">Links</span>
      {links.map(({ label, url }, index) => (
        <div key={keys[index]} className="details-card-link">
          <input
            className="input"
            dir="auto"
            maxLength={40}
            placeholder="Name"
            aria-label={`Link ${index + 1} name`}
            value={label}
            onChange={(event) => change(index, { label: event.target.value })}
          />
          <input
            className="input"
            type="url"
            dir="ltr"
            maxLength={300}
            placeholder="https://"
            aria-label={`Link ${index + 1} address`}
            value={url}
            onChange={(event) => change(index, { url: event.target.value })}
          />
          <RemoveButton
            label={`Remove link ${index + 1}`}
            onClick={() => onChange(links.filter((_link, at) => at !== index))}
          />
        </div>
      ))}
      {links.length < MOST_LINKS && (
        <button
          type="button"
          className="link-button"
          onClick={intoNewFields(() => onChange([...links, { label: "", url: "https://" }]))}
        >
          + Add link
        </button>
      )}
    </fieldset>
  );
}
