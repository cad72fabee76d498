import type { ModeSetting, SessionView } from '../sessions/conversation'

/** What the person sets beside the message box. */
export interface SessionControlMethods {
  'session.setWorkflowSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setWorkflowMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setCodeSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setCodeMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setBeta': (p: { key: string; on: boolean }) => { session: SessionView }
  /** Changes nothing: every conversation of a project that works for no other one can have threads. */
  'session.setCoordinator': (p: { key: string }) => { session: SessionView }
  /** Answers the offer to go on in a new conversation: at once, or not from this one. */
  'session.handoff': (p: { key: string; action: 'now' | 'skip' }) => { session: SessionView }
}
