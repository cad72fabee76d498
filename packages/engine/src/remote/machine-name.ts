import { hostname } from 'node:os'

/** What this PC is called until the account names it. */
export const machineName = (): string => hostname().replace(/\.local$/, '')
