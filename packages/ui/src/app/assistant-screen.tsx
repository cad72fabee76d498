import { ChatScreen } from '../chat'
import { CHAT_COPY } from '../chat/texts'
import { Rail } from '../rail'
import type { ScreenProps } from '../routes/screen'
import { APP_COPY } from './texts'

/** The conversation with the built-in assistant. */
export const AssistantScreen = ({ client, shell }: ScreenProps<'zun'>) => (
  <ChatScreen
    client={client}
    target={{ kind: 'zun' }}
    canRun={shell !== undefined}
    title={CHAT_COPY.assistant}
    subtitle={APP_COPY.worksOn(CHAT_COPY.thisPc)}
    rail={(chat) => <Rail client={client} shell={shell} chat={chat} />}
  />
)
