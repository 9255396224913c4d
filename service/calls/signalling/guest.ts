/** Who comes to a call's room, as the rules of calls let them in. */
export interface Guest {
  room: string;
  /** Of one device, so that a person's other devices are told apart. */
  identity: string;
  name: string;
  metadata: string;
  rights: MediaRights;
}

export interface MediaRights {
  /** Whoever may not, can only listen and watch. */
  mayPublish: boolean;
  /** Their sound reaches nobody, whatever they send. */
  isMuted: boolean;
}
