/**
 * Runs the service as a command: `--data <folder> [--port <number>] [--web-origin <origin>]… [--administrator <e-mail>]…
 * [--for-tests] [--with-parent]`. The first line on stdout is JSON with its address; the mails it would send follow as
 * plain lines. With a key in VANTRO_VIDEO_KEY bots follow the channels of the video site, else made-up ones.
 * When another service has the folder, it ends with exit code 75.
 */
import { parseArgs } from "node:util";
import { VIDEO_API, videoSite } from "./bots/official/video-site";
import { VIDEO_STAND_IN } from "./bots/official/video-stand-in";
import { startService } from "./server";
import { StartFailure } from "./store/database";

const { values } = parseArgs({
  options: {
    data: { type: "string" },
    port: { type: "string", default: "0" },
    "web-origin": { type: "string", multiple: true },
    administrator: { type: "string", multiple: true },
    "for-tests": { type: "boolean", default: false },
    /** Ends when stdin closes, so that the service can't outlive the program that started it. */
    "with-parent": { type: "boolean", default: false },
  },
});
if (!values.data) {
  console.error("Say where to keep the data: --data <folder>");
  process.exit(1);
}

// Command lines can be read by everybody on a machine, so the key isn't in this one.
const { VANTRO_VIDEO_KEY: videoKey, VANTRO_VIDEO_API: videoAddress = VIDEO_API } = process.env;

const service = await startService({
  data: values.data,
  port: Number(values.port),
  webOrigins: values["web-origin"],
  administrators: values.administrator,
  forTests: values["for-tests"],
  videoSite: videoKey === undefined ? VIDEO_STAND_IN : videoSite({ address: videoAddress, key: videoKey }),
  log: (line) => console.log(line),
}).catch((error: Error) => {
  console.error(`The service could not start: ${error.message}`);
  process.exit(error instanceof StartFailure ? error.exitCode : 1);
});

let stopping = false;
async function stop(): Promise<void> {
  if (stopping) return;
  stopping = true;
  await service.stop();
  process.exit();
}
process.on("SIGTERM", stop);
process.on("SIGINT", stop);
if (values["with-parent"]) process.stdin.resume().on("close", stop);

// Last: whoever reads it may end the service at once.
console.log(JSON.stringify({ origin: service.origin }));
