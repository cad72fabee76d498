/** Encrypts small secrets with the operating system's keychain. Only this user on this PC can decrypt them. */
export interface Sealer {
  available(): boolean
  seal(text: string): Buffer
  /** Throws for bytes that another user or PC has encrypted. */
  open(bytes: Buffer): string
  /**
   * Unlocks the keychain, which may wait for the person. `seal` and `open` throw until this has succeeded once. Never
   * rejects: `available` tells the result.
   */
  ready?(): Promise<void>
}

/** What the desktop application provides for the vault. */
export interface VaultDeps {
  sealer: Sealer
  /** Puts a value on the clipboard for a short time. Resolves with false if the person refused. */
  copy?(value: string): Promise<boolean>
  /** Whether a value that `copy` put on the clipboard may still be there. */
  onClipboard?(): boolean
}
