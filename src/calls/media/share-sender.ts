/** Sends the user's screen, as well as the connection and the computer allow, and tells how well that is. */
import {
  type LocalParticipant,
  type ScreenShareCaptureOptions,
  Track,
  type VideoEncoding,
} from "livekit-client";
import type { ShareOptions } from "../call-session";
import type { ShareReport } from "../call-state";
import {
  SHARE_QUALITY_PRESETS,
  type ShareQuality,
  shareCaptureConstraints,
  shareEncodingFor,
} from "../share-quality";
import { readOutboundVideo, type StatsEntry } from "./media-stats";
import { ShareQualityLadder } from "./share-ladder";

export class ScreenShareSender {
  /**
   * Null while nothing is shared. Each start or change of quality makes a new one, by which
   * sample() notices that it has been overtaken.
   */
  private ladder: ShareQualityLadder | null = null;

  constructor(
    private readonly participant: LocalParticipant,
    private readonly report: (stats: ShareReport | null) => void,
  ) {}

  async start({ quality, audio }: ShareOptions): Promise<void> {
    const { maxBitrate, frameRate, contentHint } = SHARE_QUALITY_PRESETS[quality];
    const capture: ScreenShareCaptureOptions = {
      audio,
      video: captureConstraints(quality) as ScreenShareCaptureOptions["video"],
      // Else the library sets a size of its own.
      resolution: { width: 0, height: 0 },
      contentHint,
      systemAudio: audio ? "include" : "exclude",
    };
    const encoding: VideoEncoding & { scalabilityMode: string } = {
      maxBitrate,
      maxFramerate: frameRate,
      priority: "medium",
      // Of four pictures three can be left out for somebody with a slow line, and the others notice nothing.
      scalabilityMode: "L1T3",
    };
    await this.participant.setScreenShareEnabled(true, capture, {
      screenShareEncoding: encoding,
      videoCodec: "vp8",
      backupCodec: false,
      simulcast: false,
      degradationPreference: "balanced",
    });
    // Made only once sharing has begun: if the user declines the browser's question, the call
    // above rejects and no ladder is set up for it.
    this.ladder = new ShareQualityLadder(quality);
    await this.apply();
  }

  async stop(): Promise<void> {
    // Cleared before anything is awaited, so a sample still under way sees the difference and
    // sends no report after the null.
    this.ladder = null;
    this.report(null);
    await this.participant.setScreenShareEnabled(false);
  }

  async setQuality(quality: ShareQuality): Promise<void> {
    const { track } = this;
    if (!track) return;
    // A new quality starts at its top step, with none of the old counts or waiting times.
    this.ladder = new ShareQualityLadder(quality);
    track.mediaStreamTrack.contentHint = SHARE_QUALITY_PRESETS[quality].contentHint;
    // What is captured may be smaller; then the report says so.
    await track.mediaStreamTrack.applyConstraints(captureConstraints(quality)).catch(() => {});
    await this.apply();
  }

  async sample(now: number): Promise<void> {
    const { track, ladder } = this;
    if (!track || !ladder) return;
    const stats = await track.getRTCStatsReport().catch(() => undefined);
    // Statistics that can't be read become an empty list and so null: the ladder then counts
    // neither a good nor a bad sample.
    const sending = readOutboundVideo([...(stats?.values() ?? [])] as StatsEntry[], ladder.current);
    // Before the first picture has been encoded the width is 0, and such a sample says nothing
    // about how well the sending goes.
    const isShown = sending !== null && sending.width > 0;
    if (isShown) ladder.sample(sending.limitation, now);
    // Called even when the step hasn't changed, which makes up for settings the browser refused
    // earlier.
    await this.apply();
    // Stopped or begun anew meanwhile.
    if (ladder !== this.ladder) return;
    const { width, height, frameRate = null } = track.mediaStreamTrack.getSettings();
    this.report({
      quality: ladder.quality,
      captured: width && height ? { width, height, frameRate } : null,
      sent: isShown ? { width: sending.width, height: sending.height, fps: sending.fps } : null,
      level: ladder.level,
      limitation: sending?.limitation ?? "none",
    });
  }

  /**
   * Looked up afresh each time, since the publication comes and goes with the share.
   */
  private get track() {
    return this.participant.getTrackPublication(Track.Source.ScreenShare)?.videoTrack;
  }

  /** Sends at the ladder's present step. */
  private async apply(): Promise<void> {
    const sender = this.track?.sender;
    if (!sender || !this.ladder) return;
    // The captured height can differ from what was asked for, so the target is worked out from the
    // height in use; 0 stands for unknown.
    const { height = 0 } = this.track.mediaStreamTrack.getSettings();
    const target = shareEncodingFor(this.ladder.current, height);
    // The browser accepts only parameters it has just handed out, so they are read anew and
    // changed in place. Simulcast is off, hence the first encoding is the one to set.
    const parameters = sender.getParameters();
    const [encoding] = parameters.encodings;
    if (!encoding) return;
    // An absent scale means full size, so it is compared as 1; otherwise an unscaled share would
    // look different at every sample.
    const { maxBitrate, maxFramerate, scaleResolutionDownBy = 1 } = encoding;
    const isSame =
      maxBitrate === target.maxBitrate &&
      maxFramerate === target.maxFramerate &&
      scaleResolutionDownBy === target.scaleResolutionDownBy;
    if (isSame) return;
    Object.assign(encoding, target);
    // The next sample tries again.
    await sender.setParameters(parameters).catch(() => {});
  }
}

function captureConstraints(quality: ShareQuality): MediaTrackConstraints {
  const { userAgent } = navigator;
  // Chrome and other browsers also carry "Safari" in their user agent, so the word counts only
  // when none of their names appears beside it.
  const isSafari = /safari/i.test(userAgent) && !/chrome|chromium|crios|fxios|android/i.test(userAgent);
  return shareCaptureConstraints(quality, isSafari);
}
