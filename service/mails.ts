/** The e-mails that the hosted service would send. Here they are kept and printed, since nobody delivers them. */
export interface Mail {
  to: string;
  subject: string;
  /** The one-time code that the mail carries, for mails that have one. */
  code: string | null;
}

const KEPT = 200;

export class Mails {
  readonly sent: Mail[] = [];

  constructor(
    private readonly log: (line: string) => void,
    /** Holds back what is written about a change until the change is kept. */
    private readonly afterwards: (send: () => void) => void,
  ) {}

  send(mail: Mail): void {
    this.afterwards(() => {
      this.sent.push(mail);
      if (this.sent.length > KEPT) this.sent.shift();
      this.log(`E-mail to ${mail.to}: ${mail.subject}${mail.code === null ? "" : `, code ${mail.code}`}`);
    });
  }
}
