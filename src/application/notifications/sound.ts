/** Sound files of the app itself, decoded once for each audio context. */
const sounds = new WeakMap<BaseAudioContext, Map<string, Promise<AudioBuffer | null>>>();

/** Null when it can't be had; then it isn't asked for again. */
export function loadSound(audio: BaseAudioContext, address: string): Promise<AudioBuffer | null> {
  const known = sounds.get(audio) ?? new Map<string, Promise<AudioBuffer | null>>();
  sounds.set(audio, known);
  const loaded = known.get(address) ?? fetchSound(audio, address).catch(() => null);
  known.set(address, loaded);
  return loaded;
}

async function fetchSound(audio: BaseAudioContext, address: string): Promise<AudioBuffer> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address} can't be loaded`);
  return audio.decodeAudioData(await answer.arrayBuffer());
}

export function playSound(
  audio: BaseAudioContext,
  buffer: AudioBuffer,
  gain: number,
  loop = false,
): AudioBufferSourceNode {
  const source = new AudioBufferSourceNode(audio, { buffer, loop });
  source.connect(new GainNode(audio, { gain })).connect(audio.destination);
  source.start();
  return source;
}
