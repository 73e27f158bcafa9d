import type { ReactNode } from 'react'

/** Identifies the user to analytics and monitoring. */
export const AuthIdentify: (props: { userId: string }) => ReactNode = () => null
