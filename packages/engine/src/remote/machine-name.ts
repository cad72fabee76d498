import { hostname } from 'node:os'

/** The name of this PC until the account has one for it. */
export const machineName = (): string => hostname().replace(/\.local$/, '')
