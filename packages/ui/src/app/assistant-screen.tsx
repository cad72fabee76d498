import { ChatScreen } from '../chat'
import { Rail } from '../rail'
import type { ScreenProps } from '../routes/screen'
import { UI } from '../texts'

/** The conversation with the built-in assistant. */
export const AssistantScreen = ({ client, shell }: ScreenProps<'zun'>) => (
  <ChatScreen
    client={client}
    target={{ kind: 'zun' }}
    canRun={shell !== undefined}
    title={UI.assistant}
    subtitle={UI.worksOn(UI.thisPc)}
    rail={(chat) => <Rail client={client} shell={shell} chat={chat} />}
  />
)
