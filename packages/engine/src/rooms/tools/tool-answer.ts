import { ROOM_FILE_MAX } from '@pelmoria/contract'
import type { z as zod } from 'zod'
import { errorText } from '../../core'
import { toolText } from '../../tool-servers'

/** What the work gives, or what it throws as a refusal. */
export const toolAnswer = (work: Promise<string>) =>
  work.then(
    (text) => toolText(text),
    (error: unknown) => toolText(errorText(error), true),
  )

/** The count is only announced here; the tool checks it, and refuses in its own words. */
export const pathList = (z: typeof zod, description: string) =>
  z.array(z.string().min(1).max(4096)).meta({ minItems: 1, maxItems: ROOM_FILE_MAX, description })
