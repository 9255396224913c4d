/** Puts a live account into a page, which a test calls with. */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { addDeviceWithSeed } from "../../application/account/keys/enrolment";
import { SetupGrantSession } from "../../application/account/setup-session";
import { initRuntimeConfig } from "../../application/api/config";
import { ClientEngine } from "../../application/engine/client-engine";
import { openDirectConversation } from "../../application/engine/conversations";
import { LocalStore } from "../../application/storage/local-store";
import { AREAS } from "../../shell/areas";
import { callManager } from "../call-manager";
import { attachVideo } from "../call-view";
import { hangUp } from "../end-call";
import { toggleCamera } from "../own-media";
import { acceptCall, startCall } from "../start-call";

/** Every microphone and camera that the page has opened. */
const openedTracks: MediaStreamTrack[] = [];
const { getUserMedia } = MediaDevices.prototype;
MediaDevices.prototype.getUserMedia = async function (constraints) {
  const stream = await getUserMedia.call(this, constraints);
  openedTracks.push(...stream.getTracks());
  return stream;
};

const callPage = {
  acceptCall,
  attachVideo,
  callManager,
  hangUp,
  openDirectConversation,
  openedTracks,
  startCall,
  toggleCamera,
  async signIn(grant: SessionGrant, seed: number[], name: string): Promise<ClientEngine> {
    await initRuntimeConfig();
    const session = new SetupGrantSession("", grant);
    const { device } = await addDeviceWithSeed(session, grant.account, new Uint8Array(seed), name);
    const store = await LocalStore.open();
    await store.saveDevice(device);
    const engine = new ClientEngine(device, store, "", AREAS);
    await engine.start(session.grant);
    return engine;
  },
};

declare global {
  interface Window {
    callPage: typeof callPage;
    engine: ClientEngine;
  }
}

window.callPage = callPage;
