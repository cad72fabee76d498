import { type ReactNode, useEffect, useEffectEvent } from 'react'
import { useNear } from '../../kit'

type Props = {
  /** Returns a cleanup, which runs when the place is no longer near. */
  onNear?: () => (() => void) | undefined
  children: ReactNode
}

/** Fills its parent, and has its content only while it is near the visible area. */
export const NearView = ({ onNear, children }: Props) => {
  const { ref, near } = useNear<HTMLSpanElement>()
  const becameNear = useEffectEvent(() => onNear?.())
  useEffect(() => (near ? becameNear() : undefined), [near])
  return (
    <span ref={ref} className="block size-full">
      {near && children}
    </span>
  )
}
