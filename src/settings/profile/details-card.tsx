/** What people read about the user everywhere: name, bio, links and so on. Nothing is saved before they say so. */
import { X } from "lucide-react";
import { type InputHTMLAttributes, useEffect, useId } from "react";
import type { ProfileLink } from "../../application/records/people";
import { useServerFeature } from "../../application/state/engine-context";
import type { AsyncData } from "../../application/ui/async-data";
import { ErrorBanner, FormField, TextField } from "../../application/ui/forms";
import type { OwnUser } from "../../people/own-user";
import { useProfileDraft } from "./profile-draft";
import { MOST_LINKS, type ProfileForm, problemOf, SAMPLE_PHONE } from "./profile-form";
import { useProfileForm } from "./use-profile-form";

const LONGEST_ABOUT_ME = 300;

interface Field extends InputHTMLAttributes<HTMLInputElement> {
  key: Exclude<keyof ProfileForm, "links" | "aboutMe">;
  label: string;
}

const NAMES: readonly Field[] = [
  { key: "displayName", label: "Display name", maxLength: 80, dir: "auto" },
  { key: "username", label: "Username", maxLength: 24, autoComplete: "off", spellCheck: false },
  { key: "firstName", label: "First name", maxLength: 40, autoComplete: "given-name", dir: "auto" },
  { key: "lastName", label: "Last name", maxLength: 40, autoComplete: "family-name", dir: "auto" },
];

const PRONOUNS: Field = {
  key: "pronouns",
  label: "Pronouns (optional)",
  maxLength: 40,
  placeholder: "e.g. she/her",
  dir: "auto",
};

const BIO: Field = {
  key: "statusText",
  label: "Bio",
  maxLength: 140,
  placeholder: "What are you up to?",
  dir: "auto",
};

const PRIVATE: readonly Field[] = [
  { key: "birthday", label: "Birthday", placeholder: "YYYY-MM-DD or --MM-DD" },
  { key: "phone", label: "Phone", type: "tel", autoComplete: "tel", placeholder: SAMPLE_PHONE },
];

const USERNAME_HELD =
  "When you change your username, the old one stays yours for 7 days, so you can take it back; then anyone can have it. You can change it once an hour.";
const USERNAME_FREED =
  "Changing your username frees the old one: links, mentions and addresses that used it stop working. You can change it once an hour.";

export function DetailsCard({ own }: { own: AsyncData<OwnUser> }) {
  const hasPronouns = useServerFeature("pronouns");
  const hasLinks = useServerFeature("profile-links");
  const holdsUsernames = useServerFeature("username-holds");
  const { editing, isSaved, busy, error, change, save, reset, loadLatest } = useProfileForm(own, {
    hasPronouns,
    hasLinks,
  });
  const { form, baseline, isConflict } = editing;
  usePreviewOf(form);

  const problem = problemOf(form);
  const isLoaded = own.data !== null;
  const fields = (list: readonly Field[]) =>
    list.map(({ key, ...field }) => (
      <TextField key={key} {...field} value={form[key]} onValue={(text) => change({ [key]: text })} />
    ));
  return (
    <section className="profile-section" aria-label="About you">
      <h2>About you</h2>
      <p className="muted">The name, details and story people see on your profile.</p>
      <p className="muted">
        Profile details update your global profile when you choose Save changes. Photo changes save
        immediately.
      </p>
      <form
        className="settings-card profile-details"
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          if (isLoaded && !problem && !isConflict) save();
        }}
      >
        {/* What is typed before the profile has come would be lost. */}
        <fieldset disabled={!isLoaded} aria-busy={own.loading}>
          <div className="profile-fields">
            {fields(NAMES)}
            {fields(hasPronouns ? [PRONOUNS] : [])}
          </div>
          {fields([BIO])}
          {hasLinks && <AboutMe value={form.aboutMe} onValue={(aboutMe) => change({ aboutMe })} />}
          {hasLinks && <Links links={form.links} onChange={(links) => change({ links })} />}
          {fields(PRIVATE)}
        </fieldset>
        <p className="field-hint">
          {holdsUsernames ? USERNAME_HELD : USERNAME_FREED} Who sees each field is set under Privacy &
          security.
        </p>
        <ErrorBanner text={error ?? (form.displayName === "" ? null : problem)} />
        {isConflict && (
          <div className="banner warning profile-conflict" role="alert">
            <span>
              Your profile changed on another device. Your draft is kept. Reload the latest profile before
              applying it.
            </span>
            <button type="button" className="button secondary small" onClick={loadLatest}>
              Reload latest profile
            </button>
          </div>
        )}
        {own.error !== error && <ErrorBanner text={own.error} />}
        <div className="profile-foot">
          <button
            type="button"
            className="button secondary"
            disabled={!isLoaded || !baseline || busy}
            onClick={reset}
          >
            Reset unsaved changes
          </button>
          <button
            type="submit"
            className="button"
            disabled={!isLoaded || problem !== null || busy || isConflict}
          >
            {busy ? "Saving…" : isSaved ? "Saved" : "Save changes"}
          </button>
        </div>
      </form>
    </section>
  );
}

function usePreviewOf({ displayName, username, pronouns, aboutMe }: ProfileForm): void {
  const update = useProfileDraft()?.update;
  useEffect(() => {
    update?.({ displayName, username, pronouns, aboutMe });
  }, [update, displayName, username, pronouns, aboutMe]);
}

function AboutMe({ value, onValue }: { value: string; onValue: (text: string) => void }) {
  const id = useId();
  return (
    <FormField id={id} label="About me" hint={`${LONGEST_ABOUT_ME - value.length} left`}>
      <textarea
        id={id}
        className="input"
        dir="auto"
        rows={4}
        maxLength={LONGEST_ABOUT_ME}
        placeholder="Say something about yourself."
        aria-describedby={`${id}-hint`}
        value={value}
        onChange={(event) => onValue(event.target.value)}
      />
    </FormField>
  );
}

interface LinksProps {
  links: readonly ProfileLink[];
  onChange: (links: readonly ProfileLink[]) => void;
}

function Links({ links, onChange }: LinksProps) {
  const change = (index: number, patch: Partial<ProfileLink>) =>
    onChange(links.map((link, at) => (at === index ? { ...link, ...patch } : link)));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out in lines
    <div className="field" role="group" aria-label="Links">
      <span className="field-label">Links</span>
      {links.map(({ label, url }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a link is only its place in the list
        <div key={index} className="profile-link">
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
          <button
            type="button"
            className="icon-button"
            aria-label={`Remove link ${index + 1}`}
            onClick={() => onChange(links.filter((_link, at) => at !== index))}
          >
            <X size={16} aria-hidden />
          </button>
        </div>
      ))}
      {links.length < MOST_LINKS && (
        <button
          type="button"
          className="link-button"
          onClick={() => onChange([...links, { label: "", url: "https://" }])}
        >
          + Add link
        </button>
      )}
    </div>
  );
}
