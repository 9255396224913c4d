/** The page's window onto the host: what it knows of this computer, its preferences, its cache, devices and updates. */
import { useState } from "react";
import type { Capability, DesktopPreferences, DesktopState } from "../../desktop/shared/bridge";
import type { DesktopSettingsPart } from "../application/navigation/desktop-settings";
import { navigateTo } from "../application/navigation/routes";
import { NOTICES_IMPOSSIBLE } from "../application/notifications/show-notification";
import { clearMediaCache } from "../application/storage/media-cache";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import type { LabelKey } from "../i18n/catalog/keys";
import { useText } from "../i18n/text";
import { DeviceSection } from "./device-section";
import { Choice, type Run, Section, type SectionProps, Switch } from "./settings-section";
import "./desktop-settings.css";

interface DesktopSettingsDialogProps {
  /** To which the user is led. */
  part?: DesktopSettingsPart;
  /**
   * Owned by the caller. The dialog keeps no copy, so a choice shows its new value only once
   * onState has delivered it.
   */
  state: DesktopState;
  /**
   * Gets a complete state as the host answered it, not just the changed part.
   */
  onState: (state: DesktopState) => void;
  onClose: () => void;
}

/**
 * `part` matters to two sections only, "permissions" and "behavior"; "top" or no part marks
 * neither. It is a default export because the page loads the dialog lazily, by import.
 */
export default function DesktopSettingsDialog({ part, state, onState, onClose }: DesktopSettingsDialogProps) {
  const text = useText();
  const [error, setError] = useState<string | null>(null);
  const [notice, setNotice] = useState<string | null>(null);

  // The one way from the sections to the host. It clears the messages of the previous action,
  // hands the host to `work` and turns a failure into the error text, so callers can drop the
  // promise. Without a host the work is skipped without a message.
  const run: Run = async (work) => {
    setError(null);
    setNotice(null);
    try {
      if (window.vantroDesktop) await work(window.vantroDesktop);
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : "";
      // An error with an empty message, or a thrown value that is no Error, gets the general text;
      // an empty string would show no banner at all.
      setError(message || text("desktop_the_action_failed"));
    }
  };
  // Sends just the changed preferences and shows what the host made of them. When the host
  // refuses, the await throws, so neither the state nor the notice is touched.
  const change = (patch: Partial<DesktopPreferences>) =>
    run(async (desktop) => {
      onState(await desktop.preferences(patch));
      // `in` asks whether the key is there, not what it holds. Switching acceleration off sends {
      // hardwareAcceleration: false } and must give the notice too.
      if ("hardwareAcceleration" in patch || "cacheMB" in patch) {
        setNotice(text("desktop_this_setting_takes_full_effect_after_restarting_vantro"));
      }
    });
  const clearCache = () =>
    run(async (desktop) => {
      // The host's cache goes first, then the page's own. If either fails, the steps after it are
      // skipped and the error shows, so the notice of success appears only when both were cleared.
      await desktop.clearTemporaryCache();
      await clearMediaCache();
      // Asked for after both steps, so that the size in the Cache section is the one measured
      // after clearing.
      onState(await desktop.state());
      setNotice(text("desktop_temporary_media_cleared_your_account_data_is_preserved"));
    });
  // The host answers with the new state, so the line of permissions changes together with the
  // notice.
  const resetPermissions = () =>
    run(async (desktop) => {
      onState(await desktop.resetPermissions());
      setNotice(text("desktop_device_permissions_reset_vantro_will_ask_when_a_device_is_next_u"));
    });

  // What every section built on SectionProps receives. `run` is for work of any kind, `change` for
  // preferences.
  const section = { state, text, run, change };
  return (
    <ModalDialog
      title={text("desktop_desktop_settings")}
      onClose={onClose}
      wide
      className="desktop-settings"
      header={
        <Head
          title={text("desktop_desktop_settings")}
          close={text("desktop_close_desktop_settings")}
          onClose={onClose}
        />
      }
      footer={(error || notice) && <Messages error={error} notice={notice} />}
    >
      <OtherSettings onLeave={onClose} />
      <Performance {...section} />
      <Cache {...section} onClear={clearCache} />
      <Callbacks {...section} />
      <Permissions {...section} isSought={part === "permissions"} onReset={resetPermissions} />
      <DeviceSection {...section} onNotice={setNotice} />
      <Behavior {...section} isSought={part === "behavior"} />
      <Updates {...section} />
      <About {...section} />
    </ModalDialog>
  );
}

/**
 * The two can be set independently, so both may show. The error is an alert, which screen readers
 * announce at once, while the notice is a status, which waits its turn.
 */
function Messages({ error, notice }: { error: string | null; notice: string | null }) {
  return (
    <>
      {error && (
        <p className="banner error" role="alert">
          {error}
        </p>
      )}
      {notice && (
        <p className="banner success" role="status">
          {notice}
        </p>
      )}
    </>
  );
}

/**
 * Stands in for the dialog's heading. The cross is only a sign, so the button takes its spoken
 * name from `close`.
 */
function Head({ title, close, onClose }: { title: string; close: string; onClose: () => void }) {
  return (
    <div className="dialog-head">
      <h2>{title}</h2>
      <button
        type="button"
        className="icon-button desktop-settings-close"
        aria-label={close}
        onClick={onClose}
      >
        ×
      </button>
    </div>
  );
}

/** Whoever looked for the look of the app, or for their account, finds the way. Only an open account has these. */
function OtherSettings({ onLeave }: { onLeave: () => void }) {
  // The dialog is closed before the page changes; otherwise it would stay open over the settings
  // page it leads to.
  const open = () => {
    onLeave();
    navigateTo({ section: "settings", settingsPage: "appearance" });
  };
  return (
    <p className="faint desktop-settings-others">
      These hold for this computer. Your account, the app's look, calls and notifications are in the{" "}
      <button type="button" className="link-button" onClick={open}>
        Vantro settings
      </button>
      .
    </p>
  );
}

/**
 * `profile.mode` is the mode in force, the one DesktopRoot passes on to the page. The choice shows
 * the preference instead, which may be "auto", so the two can differ.
 */
function Performance({ state, text, change }: SectionProps) {
  const { ramGB, logicalCpus, mode } = state.profile;
  const computer = [
    ramGB,
    text("desktop_gb_ram"),
    logicalCpus,
    text("desktop_logical_processors"),
    mode,
    text("desktop_mode"),
  ].join(" ");
  return (
    <Section title={text("desktop_performance")}>
      <p className="muted">{computer}</p>
      <Choice
        label={text("desktop_performance_mode")}
        value={state.preferences.performance}
        options={[
          ["auto", text("desktop_automatic")],
          ["economy", text("desktop_economy_fewer_effects")],
          ["balanced", text("desktop_balanced")],
        ]}
        onChange={(performance) => change({ performance })}
      />
      <p className="faint">
        {text("desktop_basic_messaging_remains_available_on_4_gb_devices_automatic_mode")}
      </p>
      <Switch
        label={text("desktop_use_hardware_acceleration_when_available")}
        on={state.preferences.hardwareAcceleration}
        onChange={(hardwareAcceleration) => change({ hardwareAcceleration })}
      />
    </Section>
  );
}

function Cache({ state, text, change, onClear }: SectionProps & { onClear: () => void }) {
  // Bytes divided by 1024 × 1024, with one decimal: 1,572,864 gives "1.5" and 0 gives "0.0". This
  // is the space in use, not the budget chosen below.
  const megabytes = (state.cacheBytes / 1_048_576).toFixed(1);
  // Number before unit, also among words that run from the right.
  const size = (megabytes: number) => `\u2066${megabytes} ${text("desktop_mb")}\u2069`;
  // The options carry numbers as values and use `size` for their text only, so choosing 512 sends
  // { cacheMB: 512 }. Clearing is held back while the host reports calls or transfers.
  return (
    <Section title={text("desktop_temporary_media_cache")}>
      <p className="muted">
        {megabytes} {text("desktop_mb_used_account_data_and_encryption_keys_are_kept_separately")}
      </p>
      <Choice
        label={text("desktop_cache_budget")}
        value={state.preferences.cacheMB}
        options={[
          [128, size(128)],
          [256, size(256)],
          [512, size(512)],
        ]}
        onChange={(cacheMB) => change({ cacheMB })}
      />
      <button type="button" className="button secondary small" disabled={state.busy} onClick={onClear}>
        {text("desktop_clear_temporary_media_cache")}
      </button>
    </Section>
  );
}

/**
 * Two separate facts: whether this computer passes callbacks on to the app, and whether the
 * browser handoff can be used. Either may hold without the other, so each has its own sentence.
 */
function Callbacks({ state, text }: SectionProps) {
  return (
    <Section title={text("desktop_browser_callbacks")}>
      <p className="faint">
        When you sign in or connect another account in your browser, this is how you come back to Vantro.
      </p>
      <p className="muted">
        {text(
          state.protocolRegistered
            ? "desktop_vantro_is_registered_to_receive_browser_callbacks"
            : "desktop_callback_registration_is_unavailable_reinstall_vantro_for_your_w",
        )}
      </p>
      <p className="muted">
        {text(
          state.browserHandoff
            ? "desktop_browser_handoff_is_available_for_sign_in_and_discord"
            : "desktop_the_hosted_browser_handoff_has_not_been_deployed_direct_social_s",
        )}
      </p>
    </Section>
  );
}

/**
 * The order here is the order on screen. The names are also the keys into `state.permissions`, and
 * they are shown as they are, untranslated.
 */
const CAPABILITIES: readonly Capability[] = ["microphone", "camera", "speakers"];

interface SoughtProps extends SectionProps {
  /**
   * True for the section to which the user was led when the dialog was opened.
   */
  isSought: boolean;
}

function Permissions({ state, text, isSought, onReset }: SoughtProps & { onReset: () => void }) {
  const answerText = (capability: Capability): LabelKey => {
    // There are three answers, not two. A missing one means nothing has been decided yet, so it
    // must be told apart from `false` before the truth test; otherwise it would read as blocked.
    const answer = state.permissions[capability];
    if (answer === undefined) return "desktop_ask_when_needed";
    return answer ? "desktop_allowed" : "desktop_blocked";
  };
  return (
    <Section title={text("desktop_device_permissions")} isSought={isSought}>
      <p className="faint">
        {text("desktop_windows_privacy_settings_also_control_access_resetting_affects_f")}
      </p>
      <p>{CAPABILITIES.map((capability) => `${capability}: ${text(answerText(capability))}`).join(" · ")}</p>
      <button type="button" className="button secondary small" disabled={state.busy} onClick={onReset}>
        {text("desktop_reset_device_permissions")}
      </button>
    </Section>
  );
}

function Behavior({ state, text, change, isSought }: SoughtProps) {
  const { closeToTray, startAtLogin, notifications } = state.preferences;
  // The host lists the preferences that do nothing on this computer. For the tray and the start at
  // login the switch is then left out; the one for notifications stays and a line below it says
  // why nothing appears.
  const works = (preference: keyof DesktopPreferences) => !state.withoutEffect.includes(preference);
  return (
    <Section title={text("desktop_desktop_behavior")} isSought={isSought}>
      {works("closeToTray") && (
        <Switch
          label={text("desktop_keep_vantro_in_the_tray_when_its_window_closes")}
          on={closeToTray}
          onChange={(on) => change({ closeToTray: on })}
        />
      )}
      {works("startAtLogin") && (
        <Switch
          label={text("desktop_start_vantro_when_i_sign_in_to_my_computer")}
          on={startAtLogin}
          onChange={(on) => change({ startAtLogin: on })}
        />
      )}
      <Switch
        label={text("desktop_allow_desktop_notifications_account_notification_preferences_sti")}
        on={notifications}
        onChange={(on) => change({ notifications: on })}
      />
      {!works("notifications") && <p className="faint">{NOTICES_IMPOSSIBLE}</p>}
    </Section>
  );
}

/**
 * The buttons follow the status: "available" offers the download, "downloaded" the install.
 * Checking is held back while a check runs or updates are disabled. Only the install waits for
 * `busy`, because it restarts the app; a download may run beside a call.
 */
function Updates({ state, text, run, change }: SectionProps) {
  const { update, busy, preferences } = state;
  // Compared with undefined so that a download at its very start still shows " · 0%". 42.6 becomes
  // " · 43%".
  const percent = update.percent === undefined ? "" : ` · ${Math.round(update.percent)}%`;
  // The answers of `desktop.update` are not used here. Progress reaches this section as a new
  // `state`, which the page receives from the host's reports.
  return (
    <Section title={text("desktop_updates")}>
      <Choice
        label={text("desktop_update_preference")}
        value={preferences.updateMode}
        options={[
          ["automatic", text("desktop_automatic_install_on_safe_exit")],
          ["ask", text("desktop_download_automatically_ask_before_restarting")],
          ["manual", text("desktop_manual_updates")],
        ]}
        onChange={(updateMode) => change({ updateMode })}
      />
      <Choice
        label={text("desktop_channel")}
        value={preferences.channel}
        options={[
          ["stable", text("desktop_stable")],
          ["beta", text("desktop_beta")],
          ["canary", text("desktop_internal_canary")],
        ]}
        onChange={(channel) => change({ channel })}
      />
      <p role="status">
        {update.message ?? update.status}
        {percent}
      </p>
      {update.status === "downloading" && <progress max={100} value={update.percent ?? 0} />}
      <div className="setting-actions">
        <button
          type="button"
          className="button secondary small"
          disabled={update.status === "disabled" || update.status === "checking"}
          onClick={() => run((desktop) => desktop.update("check"))}
        >
          {text("desktop_check_for_updates")}
        </button>
        {update.status === "available" && (
          <button
            type="button"
            className="button small"
            onClick={() => run((desktop) => desktop.update("download"))}
          >
            {text("desktop_download_update")}
          </button>
        )}
        {update.status === "downloaded" && (
          <button
            type="button"
            className="button small"
            disabled={busy}
            onClick={() => run((desktop) => desktop.update("install"))}
          >
            {text("desktop_restart_and_install")}
          </button>
        )}
      </div>
      {busy && (
        <p className="faint">
          {text("desktop_calls_or_transfers_are_active_restart_and_cache_clearing_will_wa")}
        </p>
      )}
    </Section>
  );
}

/**
 * The channel here belongs to the installed build. It may differ from `preferences.channel`, which
 * the user chooses in the Updates section. The warning about the key file appears only when the
 * host reports that the key is kept in one.
 */
function About({ state, text }: SectionProps) {
  const { version, channel, distribution, commit, timestamp } = state.build;
  return (
    <Section title={text("desktop_about_vantro")}>
      <p>
        {text("desktop_version")} {[version, channel, distribution].join(" · ")}
      </p>
      <p className="build-details">
        {text("desktop_commit")} {commit}
        <br />
        {text("desktop_built")} {timestamp}
      </p>
      {state.keyInFile && (
        <p>
          Your sign-in is protected by a key file in Vantro's folder, because this computer's keyring can't be
          used. Don't share or copy that folder.
        </p>
      )}
    </Section>
  );
}
