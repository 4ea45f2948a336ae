/*
 * Measures the drawing of charts and sums up the outcome. A run clears the old results, starts the
 * clock and shows the charts, which report their times while it waits. Once the wait is over, each
 * test without a result is entered with the full wait and so counts as failed. The summary is
 * derived from the results and follows each report.
 */
import { computed, reactive, ref } from 'vue'

/** Milliseconds that a chart may take, and after which one that says nothing has failed. */
const [limit, wait] = [2000, 3000]

export const tests = [
  { id: 'trend', name: 'Trend Chart', title: '📈 Trend Chart', size: '365 data points (1 year)' },
  { id: 'heatmap', name: 'Heat Map', title: '🔥 Heat Map', size: '365 data points (1 year)' },
  { id: 'scatter', name: 'Scatter Plot', title: '📊 Scatter Plot', size: '150 data points' },
  { id: 'pie', name: 'Pie Chart', title: '🥧 Pie Chart', size: '20 categories' },
  { id: 'bar', name: 'Bar Chart', title: '📊 Bar Chart', size: '30 categories' },
  {
    id: 'dashboard',
    name: 'Combined Dashboard',
    title: '🎯 Combined Dashboard',
    size: 'All charts together (1000+ data points)',
  },
] as const
/**
 * The ids stay literal through `as const`, so a new test above widens this type by itself.
 */
export type TestId = (typeof tests)[number]['id']

/**
 * Zero has to be asked for first, or an empty run would be rated excellent. An average of 2000 is
 * still acceptable, 2001 is poor.
 */
function ratingOf(average: number) {
  if (average === 0) return { text: 'Not Tested', color: '#10b981' }
  if (average < 500) return { text: 'Excellent ⚡', color: '#10b981' }
  if (average < 1000) return { text: 'Good ✓', color: '#3b82f6' }
  return average <= limit ? { text: 'Acceptable ○', color: '#f59e0b' } : { text: 'Poor ✗', color: '#ef4444' }
}

/** Times how long charts take to draw. They are made anew for each run, which `turn` counts. */
export function useRun() {
  /** In the order in which they came. */
  const results = reactive(new Map<TestId, number>())
  const isRunning = ref(false)
  const isShown = ref(false)
  const isDone = ref(false)
  const turn = ref(0)
  let [began, drawn] = [0, 0]

  async function run() {
    isRunning.value = true
    results.clear()
    // Left at 3, the count would go on to 4, and the three charts of this run would never complete
    // the dashboard.
    drawn = 0
    began = performance.now()
    turn.value++
    isShown.value = true
    await new Promise(resolve => setTimeout(resolve, wait))
    // 3000 lies above the limit of 2000, so silence can't pass.
    for (const { id } of tests) if (!results.has(id)) results.set(id, wait)
    isRunning.value = false
    isDone.value = true
  }
  function reset() {
    results.clear()
    drawn = 0
    isShown.value = isDone.value = false
  }
  function record(id: TestId, { renderTime }: { renderTime: number }) {
    // The first time counts; a chart that draws again in the same run changes nothing.
    if (!results.has(id)) results.set(id, renderTime)
  }
  /** The dashboard is there when the last of its three charts is. */
  function recordPart() {
    if (++drawn === 3) results.set('dashboard', Math.round(performance.now() - began))
  }

  // Without a result the time is taken as endless, which is no pass.
  const hasPassed = (id: TestId) => (results.get(id) ?? Infinity) <= limit
  const summary = computed(() => {
    // A copy, because the sort below works in place and the results have to keep their order.
    const times = [...results]
    const total = times.reduce((sum, [, time]) => sum + time, 0)
    const average = times.length ? Math.round(total / times.length) : 0
    const sorted = times.sort(([, one], [, other]) => one - other)
    const named = ([id, time]: [TestId?, number?] = []) =>
      id ? `${tests.find(test => test.id === id)?.name} (${time}ms)` : 'N/A'
    const passed = times.filter(([id]) => hasPassed(id)).length
    // Of several with the largest time the one that came first is named, as the sort keeps equals
    // in order: after 120, 3000, 3000 it is the second entry, not the last.
    const slowest = sorted.find(([, time]) => time === sorted.at(-1)?.[1])
    return {
      passed,
      failed: times.length - passed,
      average,
      total,
      fastest: named(sorted[0]),
      slowest: named(slowest),
      rating: ratingOf(average),
    }
  })
  return { results, isRunning, isShown, isDone, turn, summary, hasPassed, run, reset, record, recordPart }
}
