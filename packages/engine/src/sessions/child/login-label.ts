/*
 * Gives the display name of a login, with a fixed text for null.
 */
import { OWN_LOGIN_LABEL } from '../limits/limit-texts'
import type { SessionState } from '../state/session-state'

export const loginLabel = ({ deps }: SessionState, id: string | null): string =>
  id === null ? OWN_LOGIN_LABEL : deps.accounts.label(id)
