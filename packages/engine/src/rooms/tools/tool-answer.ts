import { ROOM_FILE_MAX } from '@pelmoria/contract'
import type { z as zod } from 'zod'
import { errorText } from '../../core'
import { toolText } from '../../tool-servers'

/** Turns the result of the work, or its error, into a tool result. */
export const toolAnswer = (work: Promise<string>) =>
  work.then(
    (text) => toolText(text),
    (error: unknown) => toolText(errorText(error), true),
  )

/** The limits are only part of the description. The tool checks them itself, with its own error text. */
export const pathList = (z: typeof zod, description: string) =>
  z.array(z.string().min(1).max(4096)).meta({ minItems: 1, maxItems: ROOM_FILE_MAX, description })
