// Samples: nobody can review a plugin yet.
export const reviewCount = 25

const samples = [
  {
    userName: '示例用户甲',
    rating: 5,
    content: '每天都在用，界面清楚，几分钟就上手了。',
    createdAt: '2025-12-20 10:30:00',
    likeCount: 12,
    replyCount: 2,
    isLiked: false,
  },
  {
    userName: '示例用户乙',
    rating: 4,
    content: '功能够用，希望以后能多几种提醒方式。',
    createdAt: '2025-12-18 15:20:00',
    likeCount: 8,
    replyCount: 1,
    isLiked: false,
  },
  {
    userName: '示例用户丙',
    rating: 5,
    content: '正是我想要的，已经推荐给家里人。',
    createdAt: '2025-12-15 09:15:00',
    likeCount: 15,
    replyCount: 3,
    isLiked: true,
  },
]

/** One page of them; the next one is the same again. */
export const sampleReviews = () => structuredClone(samples)
