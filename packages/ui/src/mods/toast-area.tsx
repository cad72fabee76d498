import type { ModInfo } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { useTimeout } from '../kit'
import { ModFrame } from './frame/mod-frame'
import type { ModHost } from './mod-host'
import { MOD_COPY } from './texts'

const TOAST_MS = 6000
const MAX_TOASTS = 3

interface Toast {
  id: number
  mod: ModInfo
  text: string
}

/** The hidden frames of the toast mods, and the toasts that they show below the chat's header. */
export const ToastArea = ({ mods, client, sessionKey }: ModHost & { mods: ModInfo[] }) => {
  const [toasts, setToasts] = useState<Toast[]>([])
  const lastId = useRef(0)
  const addToast = (mod: ModInfo, text: string) => {
    const toast = { id: ++lastId.current, mod, text }
    setToasts((shown) => [...shown, toast].slice(-MAX_TOASTS))
  }
  return (
    <div className="pointer-events-none absolute inset-x-0 top-full flex flex-col items-center gap-2 px-4 pt-2">
      {mods.map((mod) => (
        <ModFrame
          key={mod.id}
          client={client}
          sessionKey={sessionKey}
          mod={mod}
          onNotify={(text) => addToast(mod, text)}
        />
      ))}
      {toasts.map((toast) => (
        <ToastView
          key={toast.id}
          toast={toast}
          onGone={() => setToasts((shown) => shown.filter((other) => other !== toast))}
        />
      ))}
    </div>
  )
}

const ToastView = ({ toast: { mod, text }, onGone }: { toast: Toast; onGone: () => void }) => {
  useTimeout(onGone, TOAST_MS)
  return (
    <div
      role="status"
      aria-label={MOD_COPY.toastFrom(mod.name)}
      className="pointer-events-auto max-w-90 rounded-xl border bg-background px-3 py-2 text-sm wrap-anywhere shadow-float"
    >
      <p className="text-xs text-muted-foreground">{mod.name}</p>
      <p>{text}</p>
    </div>
  )
}
