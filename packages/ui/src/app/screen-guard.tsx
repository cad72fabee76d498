import { Component, type ReactNode } from 'react'
import { FailedState, surfaceClass } from '../kit'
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
      <FailedState
        className={surfaceClass()}
        detail={error.message}
        retryLabel={APP_COPY.screenRetry}
        onRetry={() => this.setState({ error: null })}
      >
        {APP_COPY.screenFailed}
      </FailedState>
    )
  }
}
