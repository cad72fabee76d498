/** A field of a stored secret; "totp" gives a login's one-time code. */
export interface SecretFieldName {
  name: string
  field: string
}

/** One exact run that the person may allow for good: this script, interpreter, arguments and values. */
export interface RunUse {
  kind: 'run'
  [detail: string]: unknown
}

export interface FillUse {
  kind: 'fill'
  origin: string
  fields: string[]
}

export interface VaultGrant {
  id: string
}

/** What the person is asked about a vault call, or why the call cannot be made. */
type VaultCard<More = object> = ({ summary: string } & More) | { refuse: string }

/** What conversations need of the secret vault. */
export interface VaultAccess {
  /** The first stored value that occurs in the text. */
  leak(text: string): SecretFieldName | null

  runCard(input: unknown, cwd: string): VaultCard
  fillCard(input: unknown, origin: string | null): VaultCard
  newPasswordCard(
    input: unknown,
    origin: string | null,
  ): VaultCard<{ origin: string; username: string; name: string }>
  requestCard(input: unknown): VaultCard

  /** The run that a standing grant could cover, with the secrets it uses, or why none can. */
  runUse(input: unknown, cwd: string): { use: RunUse; names: string[] } | { why: string }
  /** The grants for exactly this run; null unless every named secret has one. */
  runGrants(names: readonly string[], use: RunUse): (VaultGrant & { name: string })[] | null
  fillGrant(name: string, origin: string, field: string): VaultGrant | null

  /** Null when the secret is gone or does not fit; fails while the vault is closed. */
  addGrant(name: string, use: RunUse | FillUse): VaultGrant | null
  revokeGrant(secretId: string, grantId: string): boolean
  list(): { secrets: { id: string; name: string }[] }
}
