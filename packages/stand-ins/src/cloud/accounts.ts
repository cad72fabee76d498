import { randomUUID } from 'node:crypto'
import { bearerOf, Refusal, type Request } from './http'
import type { CloudSettings } from './settings'
import { Tokens } from './tokens'

export interface User {
  userId: string
  email: string
}

/** A session in the format of the application's session file. */
interface Session extends User {
  accessToken: string
  refreshToken: string
  expiresAt: number
}

/** The accounts and their sessions. An account is created when its address is first used. */
export class Accounts {
  readonly accessTokens = new Tokens<User>()
  readonly refreshTokens = new Tokens<User>()
  private readonly users = new Map<string, User>()

  constructor(private readonly settings: CloudSettings) {}

  user(email = this.settings.signsIn): User {
    const user = this.users.get(email) ?? { userId: randomUUID(), email }
    this.users.set(email, user)
    return user
  }

  all(): User[] {
    return [...this.users.values()]
  }

  /** Signs in without a browser. */
  session(email?: string): Session {
    const user = this.user(email)
    const { accessTokenLifeMs, clockShiftMs } = this.settings
    const { token, expiresAt } = this.accessTokens.issue(user, accessTokenLifeMs)
    const refreshToken = this.refreshTokens.issue(user).token
    return { ...user, accessToken: token, refreshToken, expiresAt: expiresAt + clockShiftMs }
  }

  /** The user of a request's bearer token; throws a 401 without a valid one. */
  caller(request: Request): User {
    const user = this.accessTokens.get(bearerOf(request))
    if (!user) throw new Refusal(401, { code: 'PGRST301', message: 'invalid_token' })
    return user
  }
}
