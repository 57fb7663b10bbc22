/* eslint-disable @typescript-eslint/no-unused-vars */
import { Injectable } from '@angular/core';
import { ChooseAreaEvent, ChooseAreaMode, DeliveryTimesType } from './enums';
import {
  AddressComponent,
  AreaBranch,
  AreaRetailer,
  AreaSearchResult,
  DeliveryArea,
  IndexedArea,
  StartArea,
  StoredArea,
} from './types';

const coming = (): never => {
  throw new Error('not there yet');
};

/** Every area where the retailer delivers or offers pickup. Answers wait until `Config` has told what it needs. */
@Injectable({ providedIn: 'root' })
export class QvDeliveryAreasService {
  setLanguageId(id: number): void {
    coming();
  }

  setRetailerConfigurations(retailer: AreaRetailer): void {
    coming();
  }

  /** The retailers whose areas are offered. */
  setMultiRetailers(retailers: AreaRetailer[]): void {
    coming();
  }

  setPreferredRetailerId(id?: number): void {
    coming();
  }

  /** Ids of the branches where the shopper's organisation may shop; null without one. */
  setOrganizationBranches(ids: number[] | null): void {
    coming();
  }

  getAreas(): Promise<IndexedArea[]> {
    return coming();
  }

  getPickupAreas(): Promise<IndexedArea[]> {
    return coming();
  }

  getChooseAreaMode(allowRetailerChoice = false): Promise<ChooseAreaMode> {
    return coming();
  }

  getChooseAreaEvent(): Promise<ChooseAreaEvent> {
    return coming();
  }

  /** Areas are zip codes of several retailers. */
  isZipCodeArea(): Promise<boolean> {
    return coming();
  }

  /** The branch and area to start with; no branch when the shopper must choose. */
  initBranchAndArea(stored: StoredArea): Promise<StartArea> {
    return coming();
  }

  autoCompleteDeliveryAreas(mode: ChooseAreaMode, text: string): Promise<string[]> {
    return coming();
  }

  filterDeliveryAreas(
    mode: ChooseAreaMode,
    text: string,
    ignoreMultipleAddresses?: boolean,
    placeId?: string,
    options?: { isForMobileExpressDelivery?: boolean },
  ): Promise<AreaSearchResult> {
    return coming();
  }

  addressComponentsToQvAddress(components: AddressComponent[]): { city?: string; text1: string; zipCode?: string } {
    return coming();
  }

  getAreaAddressText(area: DeliveryArea, showBranchName = true, branch?: AreaBranch): string {
    return coming();
  }

  isAreaMatchTerm(area: IndexedArea, term?: string): boolean {
    return coming();
  }

  getAreasDeliveryTimeTypes(
    areas: { id: number; retailer: { id: number } }[],
    force?: boolean,
  ): Promise<Record<number, DeliveryTimesType[]>> {
    return coming();
  }

  isAreaDeliveryWithinDaysOnly(areaId: number, retailerId: number, force?: boolean): Promise<boolean> {
    return coming();
  }

  setRetailerIdCookie(retailerId: number): Promise<unknown> {
    return coming();
  }

  setLanguageCookie(culture: string): Promise<unknown> {
    return coming();
  }

  /** The shopper wants to hear when that area is served. */
  addAreaNotFoundLog(area: string, userEmail: string): Promise<unknown> {
    return coming();
  }
}
