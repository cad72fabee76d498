import { appShown, useApps } from '../../apps'
import { Button, EmptyState, surfaceClass } from '../../kit'
import type { ScreenProps } from '../../routes/screen'
import { MEETING_COPY } from '../texts'
import { MeetingScreen } from './meeting-screen'

export const MeetingRoute = ({
  client,
  shell,
  rooms,
  remote,
  projects,
  route,
  onRoute,
}: ScreenProps<'meeting'>) => {
  const apps = useApps(client)
  return (
    <div className={surfaceClass('@container flex min-w-0 flex-1 flex-col overflow-hidden')}>
      {appShown(apps, 'meeting') ? (
        <MeetingScreen
          {...{ client, shell, rooms, projects }}
          remote={remote !== undefined}
          selectedId={route.id}
          onSelect={(id) => onRoute({ kind: 'meeting', id })}
        />
      ) : (
        apps && <MeetingNotInstalled onOpenApps={() => onRoute({ kind: 'apps' })} />
      )}
    </div>
  )
}

const MeetingNotInstalled = ({ onOpenApps }: { onOpenApps: () => void }) => (
  <EmptyState
    action={
      <Button variant="primary" onClick={onOpenApps}>
        {MEETING_COPY.openApps}
      </Button>
    }
  >
    {MEETING_COPY.meetingNotInstalled}
  </EmptyState>
)
