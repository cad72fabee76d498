import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { errorText } from './error-texts'

/** The speech models and their environment, kept current, with a function that downloads them. */
export const useModels = (client: EngineClient) => {
  const { answer, reload } = useAnswer(
    client,
    'meeting.models',
    {},
    ({ type }) => type === 'meeting.models.changed',
  )
  const [failure, setFailure] = useState<string | null>(null)
  const download = async () => {
    setFailure(null)
    await client.call('meeting.downloadModels', {}).catch((error) => setFailure(errorText(error)))
    await reload()
  }
  return { models: answer?.models ?? [], failure, download }
}
