import type { SessionView } from '@pelmoria/contract'

/** Whether other conversations may work for this one. */
export const isCoordinatorView = (session: SessionView | null): boolean => session?.coordinator === true
