import { ReadableError } from "./readable-error";

/** The user has said no to a microphone or camera, and is told where they can take that back. */
export class RefusedDeviceError extends ReadableError {
  override readonly name = "RefusedDeviceError";

  constructor(devices: string) {
    super(refusedDeviceText(devices));
  }
}

export function refusedDeviceText(devices: string): string {
  return `Vantro isn't allowed to use your ${devices}. Allow it again in Desktop settings, under Device permissions.`;
}
