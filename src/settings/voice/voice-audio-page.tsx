/** The devices that calls use, and how one speaks and is heard in them. All of it is kept in this browser. */
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import { SelectField } from "../../application/ui/forms/select-field";
import { PageFrame, PageSection } from "../../application/ui/settings/page-frame";
import { PercentSetting } from "../../application/ui/settings/percent-setting";
import { Setting } from "../../application/ui/settings/setting";
import { Card, Fields } from "../../application/ui/settings/settings-card";
import { type ChooseDevice, chooseMicrophone, chooseSpeaker } from "../../calls/chosen-devices";
import { applyOutput } from "../../calls/own-media";
import { SHARE_QUALITY_PRESETS } from "../../calls/share-quality";
import { PreferenceSwitch } from "../preference-settings";
import { DeviceCheck } from "./device-check";
import { withDefault } from "./device-options";
import { InputModeSection } from "./input-mode-section";
import { useAudioDevices } from "./use-audio-devices";
import "./voice-audio-page.css";

/**
 * Puts the sections together without passing anything between them; those that need stored choices
 * read the preferences themselves. The device check is the exception to "from the next call": it
 * reads noiseReduction too, so a change of that preference restarts a running check.
 */
export default function VoiceAudioPage({ title }: { title: string }) {
  return (
    <PageFrame title={title}>
      <DevicesCard />
      <DeviceCheck />
      <InputModeSection />
      <PageSection title="Voice processing">
        <Card>
          <PreferenceSwitch
            field="noiseReduction"
            title="Noise suppression"
            hint="Cuts fans, keyboards and background noise."
          />
          <PreferenceSwitch
            field="echoCancellation"
            title="Echo cancellation"
            hint="Stops others hearing themselves through your speakers."
          />
          <PreferenceSwitch
            field="autoGain"
            title="Automatic gain"
            hint="Keeps your volume even. Turn off for music or a good mic."
          />
        </Card>
        <p className="faint">These apply from the next call.</p>
      </PageSection>
      <PageSection title="Joining calls">
        <Card>
          <PreferenceSwitch
            field="joinMuted"
            title="Join muted"
            hint="Your microphone starts off; unmute when you're ready. Also on the microphone button under your name."
          />
          <SharingLine />
        </Card>
      </PageSection>
    </PageFrame>
  );
}

/**
 * Shows the stored devices and volume, and hands changes to the engine as well, so that calls and
 * preferences are told together. Null stands for the default in the preferences and an empty
 * string in the select fields, so values are translated in both directions.
 */
function DevicesCard() {
  const engine = useEngine();
  const { microphoneId, speakerId, outputVolume } = usePreferences();
  // The names count as known until the first search has ended, so the note about permission
  // doesn't flash up while the page loads.
  const { microphones, speakers, areNamed } = useAudioDevices();
  // Asks whether the browser can send sound to a chosen output at all. Where it can't, the field
  // is disabled and a note says why.
  const canChooseSpeaker = "setSinkId" in HTMLMediaElement.prototype;
  // Makes a handler for either field out of the function that stores its device. Choosing "desk"
  // calls that function with the engine and "desk"; the default's empty value becomes null.
  const choose = (take: ChooseDevice) => (deviceId: string) => take(engine, deviceId || null);
  // The volume is stored first, because applyOutput is given the engine alone and not the new
  // value.
  const setVolume = (volume: number) => {
    updatePreferences({ outputVolume: volume });
    applyOutput(engine);
  };
  return (
    <Card>
      <div className="voice-audio-devices">
        <Fields>
          <SelectField
            label="Microphone"
            options={withDefault(microphones)}
            value={microphoneId ?? ""}
            onValue={choose(chooseMicrophone)}
          />
          <SelectField
            label="Speakers"
            options={withDefault(speakers)}
            value={speakerId ?? ""}
            disabled={!canChooseSpeaker}
            onValue={choose(chooseSpeaker)}
          />
        </Fields>
        {!canChooseSpeaker && (
          <p className="faint">This computer always plays calls on the system's default speaker.</p>
        )}
        {!areNamed && (
          <p className="faint">
            Device names show once you've allowed the microphone (try the mic test below).
          </p>
        )}
      </div>
      <PercentSetting title="Output volume" value={outputVolume} onChange={setVolume} />
    </Card>
  );
}

/**
 * Only reports the last choice and offers nothing to change. A preset labelled "HD" with 1280, 720
 * and 30 would read "HD (1280×720 at 30 fps)", followed by ", with sound" if sound was shared.
 */
function SharingLine() {
  const { shareQuality, shareAudio } = usePreferences();
  // The stored quality has to be a key of the presets, since taking the fields out of a missing
  // entry would throw while rendering.
  const { label, width, height, frameRate } = SHARE_QUALITY_PRESETS[shareQuality];
  const quality = `${label} (${width}×${height} at ${frameRate} fps)${shareAudio ? ", with sound" : ""}`;
  return (
    <Setting
      title="Screen sharing"
      hint={`${quality}. You choose each time you share; this is the last choice.`}
    />
  );
}
