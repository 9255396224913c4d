/** A breath of colour behind a community's channels. */
import { Hash, Volume2 } from "lucide-react";
import type { CSSProperties } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { saveCommunitySettings } from "../org-api";
import { useOrgDraft } from "../settings/org-draft";
import { accentTintStyle, computeAccentStyle } from "./accent";
import { ColorChoice, colorOf, useShownColor } from "./color-choice";
import "./tint-card.css";

/**
 * The key is the draft's field name, and the same text labels the colour choice below.
 */
const NAMES = { background: "Tint" };
const WORDS = { none: "No tint", any: "Pick any tint colour", typed: "Tint as #rrggbb" };

export function TintCard({ org }: { org: Org }) {
  const engine = useEngine();
  const draft = useOrgDraft({
    org,
    // Small letters match what colorOf gives: a stored "#22D3EE" is read as "#22d3ee", so its case
    // alone makes no difference to the draft. No tint becomes "", as ColorChoice expects.
    read: ({ background }) => ({ background: background?.toLowerCase() ?? "" }),
    save: async (value) => {
      // Both null (no tint) and undefined (unreadable text) end as null here. The two are told
      // apart by the form's problem, which is set for undefined alone. It is an empty string
      // because ColorChoice already shows the hint in words.
      const background = colorOf(value.background) ?? null;
      await saveCommunitySettings(engine, org.id, { background });
      return { background };
    },
  });
  // The raw text goes to ColorChoice, so half-typed input stays in its field. The preview gets the
  // last readable colour instead: while "#22d3ee" is cut to "#22d3e", it keeps the former.
  const { background } = draft.value;
  return (
    <Card
      title="Background tint"
      sub="A light wash of colour behind this community's channels. Members can turn community themes off in their Appearance settings."
    >
      <DraftForm
        draft={draft}
        names={NAMES}
        problem={colorOf(background) === undefined ? "" : null}
        words={{ save: "Save tint" }}
      >
        <Preview accent={org.accent} tint={useShownColor(background)} />
        <ColorChoice
          label={NAMES.background}
          words={WORDS}
          text={background}
          onText={(text) => draft.change({ background: text })}
        />
      </DraftForm>
    </Card>
  );
}

function Preview({ accent, tint }: { accent: string | null; tint: string | null }) {
  // The tint's styles are spread last, so they win wherever both set the same property.
  const style = { ...computeAccentStyle(accent), ...accentTintStyle(tint) } as CSSProperties;
  return (
    <div className={accent ? "tint-card-preview c-accent" : "tint-card-preview"} style={style} aria-hidden>
      <div>
        <span>
          <Hash size={16} /> general
        </span>
        <span>
          <Hash size={16} /> clips
        </span>
        <span>
          <Volume2 size={16} /> Lounge
        </span>
      </div>
      <p>
        <strong>Ada</strong> check out this <span className="link-button">link</span>
      </p>
      <span className="button small">Button</span>
    </div>
  );
}
