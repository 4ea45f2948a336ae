/*
 * Binds the shared record calls to the route of habit check-ins.
 */
import { recordApi } from '../table'

export const HabitCheckInApi = recordApi('/tallora/plugin/habit/checkin')

export default HabitCheckInApi
