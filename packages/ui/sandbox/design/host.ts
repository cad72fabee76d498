/*
 * Labels each design message with its source before posting it.
 */
import type { DesignMessage } from '@pelmoria/contract'
import { postToHost as post } from '../host'

export const postToHost = (message: DesignMessage) => post({ ...message, source: 'pelmoria-design' })
