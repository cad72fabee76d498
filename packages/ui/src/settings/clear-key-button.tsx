import { useState } from 'react'
import { Button, Confirm } from '../kit'
import { SETTINGS_COPY } from './texts'

type Props = { label: string; disabled?: boolean; onClear: () => void }

/** Removes a stored key once the person has confirmed it: most services show a key only when it is made. */
export const ClearKeyButton = ({ label, disabled, onClear }: Props) => {
  const [asking, setAsking] = useState(false)
  return (
    <>
      <Button variant="ghost" className="text-danger" disabled={disabled} onClick={() => setAsking(true)}>
        {label}
      </Button>
      {asking && (
        <Confirm
          question={{ ...SETTINGS_COPY.clearKeyQuestion, answer: label, run: onClear }}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  )
}
