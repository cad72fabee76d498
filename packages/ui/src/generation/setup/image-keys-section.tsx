/*
 * Lists a `KeyRow` for each provider in two groups, one for pictures and one for videos. The
 * models' answer is required, and without it nothing is drawn. The credits' answer is optional: if
 * it fails, only the balance row and the offer to switch go away.
 */
import type { CreditBalance, EngineClient } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { Group, Row, Rows } from '../../settings/parts'
import { credits } from '../money'
import { KeyRow } from './key-row'
import { KEYS } from './texts'

/** The person's own keys for the models, and who pays for pictures. */
export const ImageKeysSection = ({ client }: { client: EngineClient }) => {
  const models = useAnswer(client, 'image.models', {})
  const balance = useAnswer(client, 'image.credits', {})
  if (!models.answer || models.problem) return null

  const { keys, videoKeys } = models.answer
  // Serves both as the data of the balance row and as the sign that credits are offered.
  const offered = !balance.problem && balance.answer?.available ? balance.answer : undefined
  // Both answers are read again together, so the rows and the balance do not drift apart after a
  // change.
  const reload = () => Promise.all([models.reload(), balance.reload()])
  return (
    <>
      <Group title={KEYS.title} lead={KEYS.lead}>
        {offered && (
          <Rows>
            <Row name={balanceText(offered)} note={KEYS.topup} />
          </Rows>
        )}
        <Rows>
          {keys.map((key) => (
            <KeyRow
              key={key.provider}
              {...key}
              // The person must be able to switch back to a key even when credits are no longer offered.
              canSwitch={offered !== undefined || key.source === 'credits'}
              client={client}
              reload={reload}
            />
          ))}
        </Rows>
      </Group>
      <Group title={KEYS.videoTitle} lead={KEYS.videoLead}>
        <Rows>
          {videoKeys.map((key) => (
            <KeyRow key={key.provider} {...key} client={client} reload={reload} />
          ))}
        </Rows>
      </Group>
    </>
  )
}

/**
 * Being signed out comes first, whatever the balance. A null balance means unknown, while 0 is
 * still written as a balance.
 */
const balanceText = ({ signedIn, balanceUsd }: CreditBalance): string => {
  if (!signedIn) return KEYS.signIn
  return balanceUsd === null ? KEYS.balanceUnknown : KEYS.balance(credits(balanceUsd))
}
