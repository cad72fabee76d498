import { lacks, PROVIDER_UI } from '../../chat'
import { lazyComponent, MessageQuestionIcon } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'

export const sideTab: RailTab = {
  id: 'side',
  label: RAIL_LABEL.side,
  icon: MessageQuestionIcon,
  takesKeys: true,
  useStatus: ({ chat }) => ({
    offered: chat.state.key !== null,
    lacking: lacks(chat.view, 'side') ? PROVIDER_UI.lacks.side : undefined,
  }),
  body: lazyComponent(async () => (await import('./side-questions')).SideQuestions),
}
