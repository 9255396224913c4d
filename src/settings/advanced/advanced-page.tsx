/** For those who build with Vantro, and the sites whose links open without a question. */
import { getPreferences, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { PageFrame, PageSection } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { PreferenceSwitch } from "../preference-settings";
import "./advanced-page.css";

/**
 * Takes one site off the list and stores the rest, leaving the other preferences alone. The
 * comparison is exact: removing "example.org" from ["example.org", "vantro.example"] leaves
 * ["vantro.example"], and a site that isn't on the list changes nothing.
 */
function distrust(site: string): void {
  // Reads the list at the moment of the click instead of taking it from the render, and filter
  // builds a new array, so the stored one is never changed in place.
  updatePreferences({ trustedSites: getPreferences().trustedSites.filter((other) => other !== site) });
}

export default function AdvancedPage({ title }: { title: string }) {
  // Subscribes the page to the preferences, which is what makes a row disappear after distrust and
  // brings up the explanation once the list is empty.
  const { trustedSites } = usePreferences();
  return (
    <PageFrame title={title}>
      <Card>
        <PreferenceSwitch
          field="builderMode"
          title="Builder mode"
          hint="Adds Copy ID to the right-click menus of communities, channels, messages and people, for building bots and tools."
        />
      </Card>
      <PageSection title="Trusted sites">
        <Card>
          {trustedSites.length === 0 ? (
            <p className="setting faint">
              Links to sites you trust open without asking. You haven't trusted any yet: choose Always trust
              when a link asks.
            </p>
          ) : (
            <ul className="setting-list" aria-label="Trusted sites">
              {trustedSites.map((site) => (
                <li key={site} className="setting">
                  <code className="advanced-page-site" dir="ltr">
                    {site}
                  </code>
                  <RemoveButton label={`Stop trusting ${site}`} onClick={() => distrust(site)} />
                </li>
              ))}
            </ul>
          )}
        </Card>
      </PageSection>
    </PageFrame>
  );
}
