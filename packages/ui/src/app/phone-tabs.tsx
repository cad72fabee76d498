import type { EngineClient } from '@pelmoria/contract'
import type { ComponentProps } from 'react'
import { CHAT_COPY } from '../chat'
import { BotIcon, MessageIcon } from '../kit'
import { useZunState } from '../sidebar'
import { APP_COPY } from './texts'

type Props = { client: EngineClient; on: 'zun' | 'list'; onZun: () => void; onList: () => void }

/** The two main places of a phone, at its lower edge. */
export const PhoneTabs = ({ client, on, onZun, onList }: Props) => {
  const asks = useZunState(client).asking > 0 && on !== 'zun'
  return (
    <nav data-phone-tabs aria-label={APP_COPY.phoneTabs} className="flex shrink-0 border-t bg-background">
      <Tab
        icon={BotIcon}
        current={on === 'zun'}
        marked={asks}
        aria-label={asks ? APP_COPY.tabAsks(CHAT_COPY.assistant) : undefined}
        onClick={onZun}
      >
        {CHAT_COPY.assistant}
      </Tab>
      <Tab icon={MessageIcon} current={on === 'list'} onClick={onList}>
        {APP_COPY.listTab}
      </Tab>
    </nav>
  )
}

type TabProps = ComponentProps<'button'> & { icon: typeof BotIcon; current: boolean; marked?: boolean }

const Tab = ({ icon: Icon, current, marked, children, ...rest }: TabProps) => (
  <button
    type="button"
    aria-current={current ? 'page' : undefined}
    {...rest}
    className="group flex flex-1 flex-col items-center gap-0.5 pt-2 pb-1.5 text-xs font-medium text-muted-foreground -outline-offset-2 aria-[current]:text-foreground"
  >
    <span className="relative grid h-7 w-14 place-items-center rounded-full transition-colors group-aria-[current]:bg-accent group-aria-[current]:text-primary-foreground">
      <Icon size={20} />
      {marked && <span className="absolute top-0 right-3 size-2 rounded-full bg-warning" />}
    </span>
    {children}
  </button>
)
