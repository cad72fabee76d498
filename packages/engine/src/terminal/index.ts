export type { SpawnPty } from './pty'
