/*
 * Reads an article by id or title; an undefined value isn't sent.
 */
import { get } from '../table'

export const ArticleApi = {
  getArticle: get('/promotion/article/get', { query: ['id', 'title'] }),
}

export default ArticleApi
