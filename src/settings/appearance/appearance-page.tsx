/** How the app looks, and how messages are read and written. All of it is kept in this browser. */
import { LanguagePicker } from "../../application/preferences/language-picker";
import { QUICK_REACTIONS, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { OptionStrip } from "../../application/ui/forms/option-strip";
import { PageFrame, PageSection } from "../../application/ui/settings/page-frame";
import { Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useText } from "../../i18n/text";
import { PreferenceSelect, PreferenceStrip, PreferenceSwitch } from "../preference-settings";
import { ColourTintSection } from "./colour-tint-section";
import { ComfortSection } from "./comfort-section";
import { PaletteCards, ThemeCards } from "./look-cards";
import "./appearance-page.css";

/**
 * Fixes the order of the sections and hands each of them nothing: they read and write the
 * preferences themselves. That way a change in one, such as the theme, needs no state or callback
 * up here.
 */
export default function AppearancePage({ title }: { title: string }) {
  return (
    <PageFrame title={title}>
      <ThemeCards />
      <PaletteCards />
      <ReadingCard />
      <ColourTintSection />
      <ComfortSection />
      <MessagesSection />
    </PageFrame>
  );
}

/**
 * Each row names a preference by its field and lists the values it may take; the shared Preference
 * components do the reading and saving. The values are what gets stored and must match the
 * preference's type, while the labels are translated and can change freely. The language picker
 * has no field and brings its own control.
 */
function ReadingCard() {
  // Looks up texts by key in the reader's language, which is why the option lists are built while
  // rendering and not kept as constants outside.
  const text = useText();
  return (
    <Card>
      <PreferenceStrip
        field="textSize"
        title={text("ap_text_size")}
        hint={text("ap_text_size_sub")}
        options={[
          { value: "small", label: text("ap_small") },
          { value: "default", label: text("ap_default") },
          { value: "large", label: text("ap_large") },
        ]}
      />
      <PreferenceStrip
        field="messageLayout"
        title={text("ap_layout")}
        hint={text("ap_layout_sub")}
        options={[
          { value: "stream", label: text("ap_stream") },
          { value: "bubbles", label: text("ap_bubbles") },
        ]}
      />
      <PreferenceSelect
        field="timeFormat"
        title={text("ap_time")}
        hint={text("ap_time_sub")}
        options={[
          { value: "auto", label: text("ap_auto") },
          { value: "12", label: text("ap_12h") },
          { value: "24", label: text("ap_24h") },
        ]}
      />
      <PreferenceSelect
        field="listPreview"
        title={text("ap_previews")}
        hint={text("ap_previews_sub")}
        options={[
          { value: "all", label: text("ap_all") },
          { value: "unread", label: text("ap_unread_only") },
          { value: "none", label: text("ap_none") },
        ]}
      />
      <Setting title={text("lang_label")} hint={text("lang_note")}>
        <LanguagePicker />
      </Setting>
    </Card>
  );
}

/**
 * Holds the settings for writing, media, links and gestures. Apart from the reaction picker they
 * work by field name like those in ReadingCard, so a new switch needs a preference, a title and a
 * hint but no handler.
 */
function MessagesSection() {
  const text = useText();
  // Read here just to decide whether the emoji row is shown. Turning the double tap off hides that
  // row without clearing quickReaction, so the earlier emoji is there again when it is turned back
  // on.
  const { doubleTapReact } = usePreferences();
  return (
    <PageSection title={text("nav_messages")}>
      <Card>
        <PreferenceSwitch field="enterToSend" title={text("ap_enter")} hint={text("ap_enter_sub")} />
        <PreferenceSwitch field="animatedEmoji" title={text("ap_animoji")} hint={text("ap_animoji_sub")} />
        <PreferenceSwitch
          field="autoLoadPhotos"
          title={text("ap_autophoto")}
          hint={text("ap_autophoto_sub")}
        />
        <PreferenceSelect
          field="uploadQuality"
          title={text("ap_quality")}
          hint={text("ap_quality_sub")}
          options={[
            { value: "standard", label: text("ap_standard") },
            { value: "hd", label: text("ap_hd") },
            { value: "original", label: text("ap_original") },
          ]}
        />
        <PreferenceSwitch field="mediaCards" title={text("ap_media")} hint={text("ap_media_sub")} />
        <PreferenceSwitch field="youtubeInApp" title={text("ap_youtube")} hint={text("ap_youtube_sub")} />
        <PreferenceSwitch field="askBeforeLinks" title={text("ap_links")} hint={text("ap_links_sub")} />
        <PreferenceSwitch field="swipeToReply" title={text("ap_swipe")} hint={text("ap_swipe_sub")} />
        <PreferenceSwitch
          field="doubleTapReact"
          title={text("ap_doubletap")}
          hint={text("ap_doubletap_sub")}
        />
        {doubleTapReact && <QuickReactionSetting />}
      </Card>
    </PageSection>
  );
}

/**
 * Uses OptionStrip directly, with its own value and onChange, because the options are made from
 * QUICK_REACTIONS and each needs a name in words besides its label.
 */
function QuickReactionSetting() {
  const text = useText();
  // Shown as the selected option. It is compared with the emoji themselves, since an emoji serves
  // as both value and label here.
  const { quickReaction } = usePreferences();
  // Used twice: as the visible title of the row and as the label of the strip, so both say the
  // same thing.
  const title = text("ap_doubletap_emoji");
  return (
    <Setting title={title}>
      <OptionStrip
        label={title}
        options={QUICK_REACTIONS.map((emoji) => ({
          value: emoji,
          label: emoji,
          name: text("ap_react_with", { emoji }),
        }))}
        value={quickReaction}
        onChange={(emoji) => updatePreferences({ quickReaction: emoji })}
      />
    </Setting>
  );
}
