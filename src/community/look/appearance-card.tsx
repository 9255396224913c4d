/** A colour and a banner by which a community is known. */
import { Hash } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { describeWith } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { CommunityAvatar, usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { animatedImageBytes, prepareBannerImage } from "../../media/pictures/profile-pictures";
import { removeOrgBanner, setOrgBanner, updateOrg } from "../org-api";
import { useOrgDraft } from "../settings/org-draft";
import { bannerImage, computeAccentStyle } from "./accent";
import { ColorChoice, colorOf, useShownColor } from "./color-choice";
import { usePickedPicture } from "./picked-picture";
import "./appearance-card.css";

/** The stored picture by its revision, or the address of a new one; null for none. */
type Banner = number | string | null;

const NAMES = { accent: "Accent colour", banner: "Banner" };
const WORDS = { none: "Vantro's colours", any: "Pick any colour", typed: "Accent colour as #rrggbb" };

const describe = describeWith("Couldn't save the appearance. Try again.");
const describePicture = describeWith("That image couldn't be used.");

export function AppearanceCard({ org, canEdit }: { org: Org; canEdit: boolean }) {
  return (
    <Card
      title="Appearance"
      sub={
        canEdit
          ? "An accent colour and a banner for this community only. Without them it uses Vantro's colours."
          : "Only owners and admins can change the accent colour and banner."
      }
    >
      {canEdit ? (
        <AppearanceForm org={org} />
      ) : (
        <Preview org={org} accent={org.accent} banner={org.bannerRev} />
      )}
    </Card>
  );
}

function AppearanceForm({ org }: { org: Org }) {
  const engine = useEngine();
  const mayMove = useServerFeature("animated-community-images");
  const picking = useAction(describePicture);
  const picked = usePickedPicture();
  const draft = useOrgDraft({
    org,
    read: ({ accent, bannerRev }): { accent: string; banner: Banner } => ({
      accent: accent ?? "",
      banner: bannerRev,
    }),
    save: async (value, base) => {
      const accent = colorOf(value.accent) ?? null;
      if (accent !== base.accent) await updateOrg(engine, org.id, { accent });
      const bytes = picked.bytesOf(value.banner);
      if (bytes) await setOrgBanner(engine, org.id, bytes);
      else if (value.banner === null && base.bannerRev !== null) await removeOrgBanner(engine, org.id);
      return engine.state.get().orgs.find(({ id }) => id === org.id) ?? { accent };
    },
    describe,
  });
  const { accent, banner } = draft.value;
  const pick = async (file: File) => {
    const moving = await animatedImageBytes(file, "banner", mayMove);
    const address = moving
      ? picked.show(moving, file.type)
      : picked.show(await prepareBannerImage(file), "image/jpeg");
    draft.change({ banner: address });
  };
  const moving = mayMove ? "; a GIF or WebP stays animated (up to 6 MB)" : "";
  return (
    <DraftForm
      draft={draft}
      names={NAMES}
      problem={colorOf(accent) === undefined ? "" : null}
      words={{ save: "Save appearance", discard: "Cancel" }}
    >
      <Preview org={org} accent={useShownColor(accent)} banner={banner} />
      <ColorChoice
        label={NAMES.accent}
        words={WORDS}
        text={accent}
        onText={(text) => draft.change({ accent: text.replace(/^(?=[^#])/, "#") })}
      />
      <div className="appearance-card-banner">
        <FileButton
          accept="image/*"
          disabled={picking.busy || draft.busy}
          onFile={(file) => void picking.run(() => pick(file))}
        >
          {banner === null ? "Add banner" : "Change banner"}
        </FileButton>
        {banner !== null && (
          <button type="button" className="button plain small" onClick={() => draft.change({ banner: null })}>
            Remove banner
          </button>
        )}
        <p className="field-hint">
          Cropped to 5:2 (1200 × 480){moving}. Members see it, and so does anyone on Discover if the community
          is listed.
        </p>
      </div>
      <ErrorBanner text={picking.error} />
    </DraftForm>
  );
}

interface PreviewProps {
  org: Org;
  accent: string | null;
  banner: Banner;
}

/** How the community's card and its buttons look to others. */
function Preview({ org: { id, name, photoRev }, accent, banner }: PreviewProps) {
  const stored = usePhotoUrl("banner", id, typeof banner === "number" ? banner : null);
  const picture = typeof banner === "string" ? banner : stored;
  return (
    // biome-ignore lint/a11y/useSemanticElements: these are no form fields
    <div
      className={accent ? "appearance-card-preview c-accent" : "appearance-card-preview"}
      role="group"
      aria-label="Preview"
      style={computeAccentStyle(accent)}
    >
      <div className="appearance-card-strip" style={{ backgroundImage: bannerImage(picture, accent) }} />
      <div className="appearance-card-community">
        <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={52} />
        <strong dir="auto">{name}</strong>
        <span className="appearance-card-sample" aria-hidden>
          <span className="chip">
            <Hash size={14} /> general
          </span>
          <span className="button small">Join</span>
        </span>
      </div>
    </div>
  );
}
