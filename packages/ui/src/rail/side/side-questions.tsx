import { lacks, PROVIDER_UI } from '../../chat'
import type { RailProps } from '../rail-tab'
import { SideTab } from './side-tab'

export const SideQuestions = ({ client, chat: { state, view } }: RailProps) => {
  if (lacks(view, 'side')) return <p className="text-sm text-muted-foreground">{PROVIDER_UI.lacks.side}</p>
  return state.key && <SideTab key={state.key} client={client} sessionKey={state.key} />
}
