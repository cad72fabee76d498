import { useState } from 'react'
import { Button, ChevronLeftIcon, Confirm, surfaceClass } from '../kit'
import { PCS } from './texts'

type Props = {
  pcName: string
  /** Closes the settings. */
  onLeave: () => void
  /** Returns to this PC. */
  onBack: () => void
  onUnpair: () => void
}

/** Shown instead of another PC's settings. */
export const ConnectionSettings = ({ pcName, onLeave, onBack, onUnpair }: Props) => {
  const [asking, setAsking] = useState(false)
  return (
    <div className={surfaceClass('min-w-0 flex-1 overflow-y-auto')}>
      <div className="mx-auto flex max-w-140 flex-col items-start p-6 md:pt-10">
        <Button variant="ghost" onClick={onLeave} className="-ml-3 gap-1 pl-2">
          <ChevronLeftIcon size={16} />
          {PCS.backToChat}
        </Button>
        <h1 className="mt-4 text-xl font-semibold">{PCS.settingsTitle(pcName)}</h1>
        <p className="mt-1 text-sm text-muted-foreground">{PCS.settingsBody(pcName)}</p>
        <Button variant="outline" size="lg" onClick={onBack} className="mt-5">
          {PCS.backHome}
        </Button>
        <hr className="my-8 w-full" />
        <Button variant="danger" size="lg" onClick={() => setAsking(true)}>
          {PCS.unpair}
        </Button>
        <p className="mt-2 text-xs text-muted-foreground">{PCS.unpairHint}</p>
      </div>
      {asking && (
        <Confirm
          question={{ text: PCS.unpairConfirm(pcName), answer: PCS.unpair, run: onUnpair }}
          onClose={() => setAsking(false)}
        />
      )}
    </div>
  )
}
