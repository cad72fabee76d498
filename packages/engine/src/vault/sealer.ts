/** Seals small secrets with the operating system's keychain, so that only this user on this PC can open them. */
export interface Sealer {
  available(): boolean
  seal(text: string): Buffer
  /** Fails for bytes that were sealed elsewhere. */
  open(bytes: Buffer): string
  /**
   * Reaches the keychain, which may wait for the person to unlock it. `seal` and `open` fail until this has succeeded
   * once. Never rejects: `available` tells the outcome.
   */
  ready?(): Promise<void>
}

/** What the desktop shell gives the vault. */
export interface VaultDeps {
  sealer: Sealer
  /** Puts a value on the clipboard for a short while; false when the person refused. */
  copy?(value: string): Promise<boolean>
  /** Whether such a value may still be there. */
  onClipboard?(): boolean
}
