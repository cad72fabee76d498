import { OWN_LOGIN_LABEL } from '../limits/limit-texts'
import type { Session } from '../session'

export const loginLabel = ({ deps }: Session, id: string | null): string =>
  id === null ? OWN_LOGIN_LABEL : deps.accounts.label(id)
