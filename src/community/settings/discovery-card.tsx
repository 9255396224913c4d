/** How the community presents itself in Discover, and whether it is found there. */
import type { DiscoverySettings } from "../../../contract/communities/discovery-records";
import type { Engine } from "../../application/engine/engine";
import { navigateTo } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import {
  DISCOVERY_LIMITS,
  describeListingStatus,
  fetchDiscoverySettings,
  parseDiscoverTags,
  saveDiscoverySettings,
} from "../../discovery/listing-settings";
import { trimToNull } from "../moderation/safety";

/**
 * Reads a community's listing settings through a cache and edits them in two ways: a switch that
 * saves at once, and a form for description and tags that saves on submit. Both go through
 * saveListing, which writes first and then refreshes this cache, so the section is redrawn from
 * what the service holds. The cache lives outside the components and outlasts them, which is why a
 * save has to refresh it.
 */
const knownListings = serviceCache({ load: fetchDiscoverySettings, follows: "communitiesRev" });

export function DiscoverySection({ orgId }: { orgId: string }) {
  return (
    <Loaded from={useServedData(knownListings, orgId)}>
      {(settings) => <DiscoveryCard orgId={orgId} settings={settings} />}
    </Loaded>
  );
}

/** Whoever comes back to the page finds what they saved. */
async function saveListing(
  engine: Engine,
  orgId: string,
  changes: Parameters<typeof saveDiscoverySettings>[2],
): Promise<DiscoverySettings> {
  // The refresh must wait for the save, or it could fetch the old settings. If the save fails, the
  // cache stays as it was and the error goes to the caller.
  const saved = await saveDiscoverySettings(engine, orgId, changes);
  await knownListings(engine).refresh(orgId);
  return saved;
}

interface DiscoveryCardProps {
  orgId: string;
  settings: DiscoverySettings;
}

/**
 * The switch sends discoverable alone, so text not yet saved in the form below is neither sent nor
 * lost. Its hint says that the community is listed, or else gives the reason from
 * describeListingStatus; a null from there becomes undefined, meaning no hint.
 */
function DiscoveryCard({ orgId, settings }: DiscoveryCardProps) {
  const engine = useEngine();
  const action = useAction();
  const { discoverable, listed, minMembers } = settings;
  return (
    <Card
      title="Discovery"
      sub={`Public communities show in Discover once they have ${minMembers} members, so people with the same interests can find and join them. Turn it off to stay public without being listed.`}
    >
      <ErrorBanner text={action.error} />
      <SwitchSetting
        title="Show in Discovery"
        hint={listed ? "Listed in Discover now." : (describeListingStatus(settings) ?? undefined)}
        on={discoverable}
        disabled={action.busy}
        onChange={(on) => void action.run(() => saveListing(engine, orgId, { discoverable: on }))}
      />
      <ListingForm orgId={orgId} settings={settings} />
    </Card>
  );
}

const NAMES = { description: "One-line description", tags: "Tags" };

/**
 * Edits tags as one line of text and parses it twice: on each render to show problems, and again
 * on saving to get the list.
 */
function ListingForm({ orgId, settings }: DiscoveryCardProps) {
  const engine = useEngine();
  const draft = useDraft({
    stored: settings,
    // Turns the stored values into editable text: the tags "gaming" and "study" become "gaming,
    // study", the comma form that parseDiscoverTags reads back. A null description becomes an
    // empty string.
    read: ({ description, tags }) => ({ description: description ?? "", tags: tags.join(", ") }),
    // Fetches directly and not through knownListings, so the draft is compared with the service's
    // current settings and not with a cached copy.
    load: () => fetchDiscoverySettings(engine, orgId),
    looksFirst: true,
    // tagsRev comes from the settings the draft was based on and goes along as baseRev, which ties
    // the new tags to the revision they were edited from.
    save: (value, { tagsRev }) => {
      const parsed = parseDiscoverTags(value.tags);
      // The parse result has either tags or a problem, so the type has to be narrowed before the
      // list can be read.
      const tags = "tags" in parsed ? parsed.tags : [];
      // An emptied field is sent as null, which stands for having no line of its own; Discover
      // then uses the community's description, as the hint says.
      const description = trimToNull(value.description);
      return saveListing(engine, orgId, { description, tags, baseRev: tagsRev });
    },
  });
  const { description, tags } = draft.value;
  // One parse drives two things: a problem holds the form through an empty string, and its words
  // appear as the hint under the tags field.
  const parsed = parseDiscoverTags(tags);
  // The counter in the hint uses the untrimmed text, so spaces at the ends count towards the limit
  // while typing although saving trims them.
  const { description: longest } = DISCOVERY_LIMITS;
  return (
    <DraftForm
      draft={draft}
      names={NAMES}
      problem={"problem" in parsed ? "" : null}
      actions={
        <button
          type="button"
          className="button plain small"
          onClick={() => navigateTo({ section: "discover" })}
        >
          Open Discover
        </button>
      }
    >
      <TextField
        label={NAMES.description}
        dir="auto"
        maxLength={longest}
        placeholder={settings.communityDescription ?? "What's this community about?"}
        hint={`Shown on the community's card in Discover (${description.length}/${longest}). Empty: the community's description is used.`}
        value={description}
        onValue={(text) => draft.change({ description: text })}
      />
      <TextField
        label={NAMES.tags}
        dir="auto"
        placeholder="gaming, pixel art, study"
        hint={
          "problem" in parsed
            ? parsed.problem
            : "Up to 5, separated by commas. People can search for them and tap one to see similar communities."
        }
        value={tags}
        onValue={(text) => draft.change({ tags: text })}
      />
    </DraftForm>
  );
}
