import type { SessionView } from '@pelmoria/contract'

/** Other conversations may work for it. */
export const isCoordinatorView = (session: SessionView | null): boolean => session?.coordinator === true
