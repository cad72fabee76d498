import { lacks } from '../../chat'
import { PROVIDER_UI } from '../../chat/pickers/texts'
import type { RailProps } from '../rail-tab'
import { SideTab } from './side-tab'

/** Why the conversation has no side questions, if it has none. */
export const noSideQuestions = ({ chat }: RailProps): string | null =>
  lacks(chat.view, 'side') ? PROVIDER_UI.lacks.side : null

export const SideQuestions = (rail: RailProps) => {
  const { key } = rail.chat.state
  const lacking = noSideQuestions(rail)
  if (lacking) return <p className="text-sm text-muted-foreground">{lacking}</p>
  return key && <SideTab key={key} client={rail.client} sessionKey={key} />
}
