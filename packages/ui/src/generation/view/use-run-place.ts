import type { EngineClient, MethodResult } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'

const NO_PCS: MethodResult<'image.pcs'>['pcs'] = []

/** Where runs take place: on this PC, or what can be on another one of the person. */
export const useRunPlace = (client: EngineClient) => {
  const pcs = useAnswer(client, 'image.pcs', {}).answer?.pcs ?? NO_PCS
  const [chosen, choose] = useState<string>()
  return {
    pcs,
    /** A PC that has gone from the list no longer counts. */
    on: pcs.find(({ id }) => id === chosen)?.id,
    choose: (id: string) => choose(id || undefined),
  }
}

export type RunPlace = ReturnType<typeof useRunPlace>
