import type { ModeSetting } from '@pelmoria/contract'

/** The setting after a press on a mode's button. */
export const NEXT = { off: 'auto', auto: 'on', on: 'off' } as const satisfies Record<ModeSetting, ModeSetting>
