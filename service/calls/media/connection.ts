/** One page's connection to the media server: encrypted media both ways over one UDP port. */
import type { MediaDescription } from "sdp-transform";
import {
  RTCDtlsFingerprint,
  RTCDtlsParameters,
  RTCDtlsTransport,
  RTCIceGatherer,
  RTCIceParameters,
  RTCIceTransport,
  RTCSctpTransport,
  type RtcpPacket,
  type RtpHeader,
  type RtpPacket,
} from "werift";

const LOOPBACK = "127.0.0.1";
/** Calls stay on this machine: no other interface is even looked at. */
const ICE_OPTIONS = {
  iceLite: true,
  useIpv4: false,
  useIpv6: false,
  additionalHostAddresses: [LOOPBACK],
  interfaceAddresses: { udp4: LOOPBACK },
};
/** AEAD_AES_128_GCM, which costs the least, then AES_CM_128_HMAC_SHA1_80. */
const SRTP_PROFILES = [0x0007, 0x0001] as const;
const SCTP_PORT = 5000;

/** What the page says of its end. */
export interface RemoteEnd {
  user: string;
  password: string;
  fingerprint: { type: string; hash: string };
}

export interface ConnectionEvents {
  onRtp(packet: RtpPacket): void;
  onRtcp(packet: RtcpPacket): void;
  onFailure(error: unknown): void;
}

export class MediaConnection {
  private readonly ice = new RTCIceTransport(new RTCIceGatherer(ICE_OPTIONS));
  private readonly dtls: RTCDtlsTransport;
  private readonly sctp = new RTCSctpTransport(SCTP_PORT);
  private remoteUser = "";

  /** The certificate is made once for all connections. */
  static async open(remote: RemoteEnd, events: ConnectionEvents): Promise<MediaConnection> {
    const connection = new MediaConnection(await RTCDtlsTransport.SetupCertificate(), events);
    await connection.meet(remote);
    return connection;
  }

  private constructor(
    certificate: Awaited<ReturnType<typeof RTCDtlsTransport.SetupCertificate>>,
    private readonly events: ConnectionEvents,
  ) {
    this.dtls = new RTCDtlsTransport({}, this.ice, certificate, [...SRTP_PROFILES]);
    this.dtls.role = "server";
    this.dtls.onRtp.subscribe((packet) => events.onRtp(packet));
    this.dtls.onRtcp.subscribe((packet) => events.onRtcp(packet));
    this.sctp.setDtlsTransport(this.dtls);
    // Pages open data channels, which calls have no use for: whatever comes over them reaches nobody.
    this.sctp.sctp.onReceive.allUnsubscribe();
  }

  /** Whatever the answers to the page's offers say of this end. */
  get description(): Partial<MediaDescription> {
    const { usernameFragment, password } = this.ice.localParameters;
    const [fingerprint] = this.dtls.localParameters.fingerprints;
    if (!fingerprint) throw new Error("The connection has no certificate");
    return {
      iceUfrag: usernameFragment,
      icePwd: password,
      fingerprint: { type: fingerprint.algorithm, hash: fingerprint.value },
      setup: "passive",
      candidates: this.ice.localCandidates.map(({ foundation, priority, ip, port }) => {
        return { foundation, component: 1, transport: "udp", priority, ip, port, type: "host" };
      }),
      endOfCandidates: "end-of-candidates",
    };
  }

  /** Begins the connection, or takes it up again when the page comes with new credentials. */
  async meet(remote: RemoteEnd): Promise<void> {
    if (this.remoteUser === remote.user) return;
    const isFirst = this.remoteUser === "";
    this.remoteUser = remote.user;
    this.ice.setRemoteParams(
      new RTCIceParameters({ usernameFragment: remote.user, password: remote.password }),
    );
    await this.ice.gather();
    this.connect(isFirst ? remote : null).catch((error) => this.events.onFailure(error));
  }

  private async connect(first: RemoteEnd | null): Promise<void> {
    if (first) {
      const { type, hash } = first.fingerprint;
      this.dtls.setRemoteParams(new RTCDtlsParameters([new RTCDtlsFingerprint(type, hash)], "client"));
    }
    await this.ice.start();
    if (!first) return;
    await this.dtls.start();
    await this.sctp.start(SCTP_PORT);
  }

  /** Before its keys are settled, the library would end the process over a packet. */
  private get isReady(): boolean {
    return this.dtls.state === "connected";
  }

  sendRtp(payload: Buffer, header: RtpHeader): void {
    if (this.isReady) this.dtls.sendRtp(payload, header).catch(this.events.onFailure);
  }

  sendRtcp(packet: RtcpPacket): void {
    if (this.isReady) this.dtls.sendRtcp([packet]).catch(this.events.onFailure);
  }

  /** Grows as long as the page is there: without media it still asks every few seconds whether this end is. */
  get packetsHeard(): number {
    return this.dtls.packetsReceived + (this.ice.connection.nominated?.requestsReceived ?? 0);
  }

  async close(): Promise<void> {
    await this.sctp.stop();
    await this.dtls.stop();
  }
}
