import { hashOf, Tokens } from '../tokens'

const DAY = 24 * 60 * 60_000

/** Hashes of a device's resume tokens. The previous token stays valid until the current one is confirmed. */
interface Resume {
  version: number
  current: string
  before?: string
  installReqId: unknown
}

export interface Admission {
  deviceId: string
  /** The fields of the "relay-hello" that accepts the device. */
  hello: { credentialKind: 'invite' | 'resume'; acceptedAs?: 'current' | 'grace'; [member: string]: unknown }
}

/** The credentials with which devices may connect to one host. */
export class Credentials {
  private readonly invites = new Tokens<string>()
  private readonly resumes = new Map<string, Resume>()
  private readonly devices = new Set<string>()

  invite(deviceId: string, lifeMs: number) {
    this.devices.add(deviceId)
    const { token, expiresAt } = this.invites.issue(deviceId, lifeMs)
    return { inviteToken: token, expiresAt }
  }

  admit(token: string): Admission | undefined {
    const leaseExpiresAt = Date.now() + DAY
    const invited = this.invites.get(token)
    if (invited) return { deviceId: invited, hello: { credentialKind: 'invite', leaseExpiresAt } }

    const hash = hashOf(token)
    for (const [deviceId, { version, current, before }] of this.resumes) {
      if (hash !== current && hash !== before) continue
      const accepted =
        hash === current
          ? ({ acceptedAs: 'current', acceptedCredentialVersion: version } as const)
          : ({
              acceptedAs: 'grace',
              acceptedCredentialVersion: version - 1,
              graceExpiresAt: leaseExpiresAt,
            } as const)
      const resumeExpiresAt = Date.now() + 30 * DAY
      return { deviceId, hello: { credentialKind: 'resume', leaseExpiresAt, resumeExpiresAt, ...accepted } }
    }
    return undefined
  }

  install(deviceId: string, hash: string, installReqId: unknown): void {
    const old = this.resumes.get(deviceId)
    this.resumes.set(deviceId, {
      version: (old?.version ?? 0) + 1,
      current: hash,
      before: old?.current,
      installReqId,
    })
    this.invites.revoke((invited) => invited === deviceId)
  }

  /** Whether this request installed the device's current resume token. */
  isInstalled(deviceId: string, installReqId: unknown): boolean {
    return this.resumes.get(deviceId)?.installReqId === installReqId
  }

  /** Ends the validity of the previous token. */
  confirm(deviceId: string): void {
    delete this.resumes.get(deviceId)?.before
  }

  /** Returns whether the device was known. */
  revoke(deviceId: string): boolean {
    this.invites.revoke((invited) => invited === deviceId)
    this.resumes.delete(deviceId)
    return this.devices.delete(deviceId)
  }

  clear(): void {
    this.invites.revoke()
    this.resumes.clear()
  }
}
