import { Component, type ReactNode } from 'react'
import { Button, surfaceClass } from '../kit'
import { APP_COPY } from './texts'

interface Props {
  children: ReactNode
}

/** A screen that cannot be drawn says so in its own place, and leaves the rest of the window in use. */
export class ScreenGuard extends Component<Props, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError = (error: Error) => ({ error })

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return (
      <div role="alert" className={surfaceClass('grid flex-1 place-content-center justify-items-center p-6')}>
        <h1 className="text-lg font-semibold">{APP_COPY.screenFailed}</h1>
        <p className="mt-2 max-w-100 text-center text-sm wrap-anywhere text-muted-foreground">
          {error.message}
        </p>
        <Button className="mt-4" onClick={() => this.setState({ error: null })}>
          {APP_COPY.screenRetry}
        </Button>
      </div>
    )
  }
}
