import { CHAT_COPY, ChatScreen } from '../chat'
import { Rail } from '../rail'
import type { ScreenProps } from '../routes/screen'
import { RAIL_TABS } from './rail-tabs'
import { APP_COPY } from './texts'

/** The conversation with the built-in assistant. */
export const AssistantScreen = ({ client, shell }: ScreenProps<'zun'>) => (
  <ChatScreen
    client={client}
    target={{ kind: 'zun' }}
    canRun={shell !== undefined}
    title={CHAT_COPY.assistant}
    subtitle={APP_COPY.worksOn(CHAT_COPY.thisPc)}
    rail={(chat) => <Rail tabs={RAIL_TABS} client={client} shell={shell} chat={chat} />}
  />
)
