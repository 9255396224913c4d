/** The identity key that this device trusts for another person. */
export interface IdentityPin {
  userId: string;
  identityKey: string;
  /** A different key that the service has shown since, until the user accepts it. */
  changedTo: string | null;
  verified: boolean;
}
