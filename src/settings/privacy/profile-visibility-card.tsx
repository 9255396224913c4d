/*
 * Lets the user pick an audience for each part of their profile. `FIELDS` drives the rows,
 * `AUDIENCES` gives them the same options, and `useSavedSettings` ties them to one set of saved
 * settings. While that set is missing or being saved, the rows are locked together.
 */
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageSection } from "../../application/ui/settings/page-frame";
import { SelectSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useSavedSettings } from "../../application/ui/settings/use-saved-settings";
import {
  fetchPrivacySettings,
  PRIVACY_AUDIENCES,
  type PrivacySettings,
  savePrivacySettings,
} from "../../people/privacy";

const AUDIENCE_LABELS = { everyone: "Everyone", contacts: "My contacts", nobody: "Nobody" };
/**
 * Built once for the module, since the options depend on neither the user nor the field.
 */
const AUDIENCES = PRIVACY_AUDIENCES.map((value) => ({ value, label: AUDIENCE_LABELS[value] }));

/**
 * `field` is both the key read from the settings and the key passed on a change, so a new row
 * needs an entry here and nothing in the component.
 */
const FIELDS: readonly { field: keyof PrivacySettings; label: string; hint?: string }[] = [
  { field: "photo", label: "Profile photo", hint: "Stored on Vantro's servers, like your messages." },
  { field: "bio", label: "Bio" },
  { field: "name", label: "First and last name" },
  { field: "birthday", label: "Birthday" },
  { field: "phone", label: "Phone number" },
  { field: "lastSeen", label: "Online and last seen", hint: "Also hides you from presence updates." },
  { field: "findByPhone", label: "Find me by phone number", hint: "Exact number only, never a list." },
  {
    field: "findByUsername",
    label: "Find me by username",
    hint: "“My contacts” also hides you from other servers' lookups.",
  },
];

export function ProfileVisibilityCard() {
  // `Partial` covers an answer that lacks a field, whose row then shows "Everyone", as well as a
  // change to a single one, such as `{ bio: "nobody" }`.
  const { settings, error, busy, change } = useSavedSettings<Partial<PrivacySettings>>(
    fetchPrivacySettings,
    savePrivacySettings,
  );
  return (
    <PageSection
      title="Who can see your profile"
      text='"My contacts" are people you share a conversation with, once you have answered there, or a community where neither of you is a guest. Your username and display name are always visible.'
    >
      <ErrorBanner text={error} />
      <Card>
        {FIELDS.map(({ field, label, hint }) => (
          <SelectSetting
            key={field}
            title={label}
            hint={hint}
            value={settings?.[field] ?? "everyone"}
            options={AUDIENCES}
            disabled={!settings || busy}
            onChange={(audience) => change({ [field]: audience })}
          />
        ))}
      </Card>
    </PageSection>
  );
}
