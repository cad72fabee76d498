import type { EngineClient, MethodResult } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'

const NO_PCS: MethodResult<'image.pcs'>['pcs'] = []

/** The PC on which the person lets a graph run: this one, or another one of theirs. */
export const useRunPlace = (client: EngineClient) => {
  const pcs = useAnswer(client, 'image.pcs', {}).answer?.pcs ?? NO_PCS
  const [chosen, choose] = useState<string>()
  return {
    pcs,
    /** Undefined for this PC, and if the chosen PC is no longer in the list. */
    on: pcs.find(({ id }) => id === chosen)?.id,
    choose: (id: string) => choose(id || undefined),
  }
}

export type RunPlace = ReturnType<typeof useRunPlace>
