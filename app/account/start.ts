/*
 * Loads the account area's styles and gathers its start functions in one array, without calling
 * them; whoever imports ACCOUNT does that.
 */
import './auth/auth.css';
import './my/my.css';
import './my/sheets.css';
import './points/points.css';
import './documents/documents.css';
import './shop/shop.css';
import { startAuth } from './auth/auth.ts';
import { startDocuments } from './documents/documents.ts';
import { startMyPage } from './my/my.ts';
import { startPoints } from './points/points.ts';
import { startShop } from './shop/shop.ts';

export const ACCOUNT = [startAuth, startDocuments, startPoints, startShop, startMyPage];
