import { useEffect, useState } from "react";
import { listAudioDevices } from "../../calls/devices";

const NONE = { microphones: [], speakers: [], areNamed: true };

async function findAudioDevices() {
  const [microphones, speakers, all] = await Promise.all([
    listAudioDevices("audioinput"),
    listAudioDevices("audiooutput"),
    navigator.mediaDevices.enumerateDevices().catch(() => []),
  ]);
  return { microphones, speakers, areNamed: all.length === 0 || all.some(({ label }) => label !== "") };
}

/** Follows what is plugged in and out. Browsers name the devices once the user has allowed the microphone. */
export function useAudioDevices() {
  const [devices, setDevices] = useState<Awaited<ReturnType<typeof findAudioDevices>>>(NONE);
  useEffect(() => {
    const over = new AbortController();
    const { signal } = over;
    const look = async () => {
      const found = await findAudioDevices();
      if (!signal.aborted) setDevices(found);
    };
    void look();
    navigator.mediaDevices.addEventListener("devicechange", look, { signal });
    // Not every browser tells of this permission.
    void navigator.permissions?.query({ name: "microphone" }).then(
      (permission) => permission.addEventListener("change", look, { signal }),
      () => {},
    );
    return () => over.abort();
  }, []);
  return devices;
}
