export type { Pty, SpawnPty } from './pty'
