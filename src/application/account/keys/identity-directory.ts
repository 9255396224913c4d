/**
 * Which devices of a person can be trusted. Everyone has one identity key, which certifies each of their devices.
 * It is pinned when it is first seen; a different one that the service presents later stays untrusted until the
 * user accepts it.
 */
import * as v from "valibot";
import { DeviceBundle, type DeviceKeys } from "../../../../contract/accounts/device-records";
import { SIGNING_TEXTS, verifySignedText } from "../../../../contract/crypto/signed-texts";
import { record } from "../../../../contract/reading/record";
import type { ApiClient } from "../../api/api";

/** The identity key that this device trusts for another person. */
export interface IdentityPin {
  userId: string;
  identityKey: string;
  /** A different key that the service has shown since, until the user accepts it. */
  changedTo: string | null;
  verified: boolean;
}

export type IdentityLookup =
  | { kind: "trusted"; signingKey: string }
  /** The person's identity key is not the pinned one. */
  | { kind: "changed" }
  | { kind: "unknown" };

export interface RecipientDevice {
  deviceId: string;
  encryptionKey: string;
  userId: string;
}

interface PinStore {
  pin(userId: string): Promise<IdentityPin | null>;
  putPin(pin: IdentityPin): Promise<void>;
}

interface ThisDevice {
  userId: string;
  deviceId: string;
  identityKey: string;
}

interface Cached<Value> {
  value: Value;
  at: number;
}

const DIRECTORY_CACHE_MS = 60_000;
const Bundles = record({ users: v.array(DeviceBundle) });

export class IdentityDirectory {
  private readonly bundles = new Map<string, Cached<DeviceBundle>>();
  private readonly members = new Map<string, Cached<string[]>>();
  private readonly verifiedCertificates = new Set<string>();

  constructor(
    private readonly api: Pick<ApiClient, "json">,
    private readonly store: PinStore,
    private readonly me: ThisDevice,
    /** Somebody shows another key than the trusted one, shows that one again, or the user trusts the other. */
    private readonly onIdentityChanged: (pin: IdentityPin) => void,
  ) {}

  /** Forgets what was fetched about a person whose devices or profile have changed. */
  invalidateUser(userId: string): void {
    this.bundles.delete(userId);
    for (const [conversationId, { value: userIds }] of this.members) {
      if (userIds.includes(userId)) this.members.delete(conversationId);
    }
  }

  invalidateConversation(conversationId: string): void {
    this.members.delete(conversationId);
  }

  /** Trusts the keys of those who are new, and notices where others have changed. */
  async know(userIds: readonly string[]): Promise<void> {
    const { users } = await this.api.json("POST", "/v1/users/devices", Bundles, { body: { userIds } });
    for (const bundle of users) {
      this.bundles.set(bundle.userId, { value: bundle, at: Date.now() });
      await this.trustedKey(bundle);
    }
  }

  /** The key that must have signed what a device sent at that time. */
  async senderKey(userId: string, deviceId: string, at: number): Promise<IdentityLookup> {
    // The device may be newer than what is cached about its owner.
    for (const refetch of [false, true]) {
      const bundle = await this.bundleOf(userId, refetch);
      if (!bundle) return { kind: "unknown" };
      const identityKey = await this.trustedKey(bundle);
      if (!identityKey) return { kind: "changed" };
      // What a device sent before it was revoked stays readable.
      const revoked = bundle.revokedDevices.filter((device) => at <= device.revokedAt);
      const candidates = [...bundle.devices, ...revoked].filter((device) => device.id === deviceId);
      const [sender] = await this.certified(candidates, identityKey);
      if (sender) return { kind: "trusted", signingKey: sender.signingKey };
    }
    return { kind: "unknown" };
  }

  /** The devices to which a conversation's content may be sealed, and the people whose identity has changed. */
  async recipients(
    conversationId: string,
    force = false,
  ): Promise<{ devices: RecipientDevice[]; changed: string[] }> {
    const devices: RecipientDevice[] = [];
    const changed: string[] = [];
    const known = force ? null : this.cachedBundles(conversationId);
    for (const bundle of known ?? (await this.fetchConversation(conversationId))) {
      const { userId } = bundle;
      const identityKey = await this.trustedKey(bundle);
      if (!identityKey) {
        changed.push(userId);
        continue;
      }
      for (const { id, encryptionKey } of await this.certified(bundle.devices, identityKey)) {
        if (id !== this.me.deviceId) devices.push({ deviceId: id, encryptionKey, userId });
      }
    }
    return { devices, changed };
  }

  /** Trusts this very key from now on. */
  async acceptIdentity(userId: string, identityKey: string): Promise<void> {
    const pin = await this.store.pin(userId);
    await this.change({ userId, identityKey, changedTo: null, verified: pin?.verified ?? false });
    this.invalidateUser(userId);
  }

  /** The identity key of a bundle, or null when it isn't the one that is trusted. */
  private async trustedKey({ userId, identityKey }: DeviceBundle): Promise<string | null> {
    if (userId === this.me.userId) return identityKey === this.me.identityKey ? identityKey : null;
    const pin = await this.store.pin(userId);
    if (!pin) {
      await this.store.putPin({ userId, identityKey, changedTo: null, verified: false });
      return identityKey;
    }
    const isTrusted = pin.identityKey === identityKey;
    const changedTo = isTrusted ? null : identityKey;
    if (pin.changedTo !== changedTo) await this.change({ ...pin, changedTo });
    return isTrusted ? identityKey : null;
  }

  private async change(pin: IdentityPin): Promise<void> {
    await this.store.putPin(pin);
    this.onIdentityChanged(pin);
  }

  /** Those of the devices that the identity key vouches for. */
  private async certified(devices: DeviceKeys[], identityKey: string): Promise<DeviceKeys[]> {
    const certified: DeviceKeys[] = [];
    for (const device of devices) {
      const { signingKey, encryptionKey, certificate } = device;
      const entry = [identityKey, signingKey, encryptionKey, certificate].join("|");
      if (!this.verifiedCertificates.has(entry)) {
        const text = SIGNING_TEXTS.deviceCert(identityKey, signingKey, encryptionKey);
        if (!(await verifySignedText(identityKey, text, certificate))) continue;
        this.verifiedCertificates.add(entry);
      }
      certified.push(device);
    }
    return certified;
  }

  private async bundleOf(userId: string, refetch: boolean): Promise<DeviceBundle | undefined> {
    const known = refetch ? undefined : fresh(this.bundles.get(userId));
    if (known) return known;
    const body = { userIds: [userId] };
    const { users } = await this.api.json("POST", "/v1/users/devices", Bundles, { body });
    const bundle = users.find((user) => user.userId === userId);
    if (bundle) this.bundles.set(userId, { value: bundle, at: Date.now() });
    return bundle;
  }

  private cachedBundles(conversationId: string): DeviceBundle[] | null {
    const userIds = fresh(this.members.get(conversationId));
    const bundles = userIds?.flatMap((userId) => fresh(this.bundles.get(userId)) ?? []);
    return bundles && bundles.length === userIds?.length ? bundles : null;
  }

  private async fetchConversation(conversationId: string): Promise<DeviceBundle[]> {
    const path = `/v1/conversations/${encodeURIComponent(conversationId)}/devices`;
    const { users } = await this.api.json("GET", path, Bundles);
    const at = Date.now();
    for (const bundle of users) this.bundles.set(bundle.userId, { value: bundle, at });
    this.members.set(conversationId, { value: users.map((user) => user.userId), at });
    return users;
  }
}

function fresh<Value>(cached: Cached<Value> | undefined): Value | undefined {
  return cached && Date.now() - cached.at < DIRECTORY_CACHE_MS ? cached.value : undefined;
}
