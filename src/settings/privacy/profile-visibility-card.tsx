import { ErrorBanner } from "../../application/ui/forms";
import { SelectSetting, SettingsCard } from "../../application/ui/setting";
import {
  fetchPrivacySettings,
  PRIVACY_AUDIENCES,
  type PrivacySettings,
  savePrivacySettings,
} from "../../people/privacy";
import { useSavedSettings } from "./use-saved-settings";

const AUDIENCE_LABELS = { everyone: "Everyone", contacts: "My contacts", nobody: "Nobody" };
const AUDIENCES = PRIVACY_AUDIENCES.map((value) => ({ value, label: AUDIENCE_LABELS[value] }));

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
  const { settings, error, busy, change } = useSavedSettings<Partial<PrivacySettings>>(
    fetchPrivacySettings,
    savePrivacySettings,
  );
  return (
    <>
      <h2>Who can see your profile</h2>
      <p className="muted">
        "My contacts" are people you share a conversation with, or a community where neither of you is a
        guest. Your username and display name are always visible.
      </p>
      <ErrorBanner text={error} />
      <SettingsCard>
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
      </SettingsCard>
    </>
  );
}
