#pragma once

#include "CoreAnsx.h"

#include <array>

// The display's texts. Some pages draw a ":" after their labels.
struct DataLclz {
    // Texts of choices
    static constexpr int iCgeneoffon = 2;
    static const std::array<CoreAnsx, iCgeneoffon> sCgeneoffon;
    static constexpr int iCkernhdim = 21;
    static const std::array<CoreAnsx, iCkernhdim> sCkernhdim;
    static constexpr int iCmastmode = 2;
    static const std::array<CoreAnsx, iCmastmode> sCmastmode;
    static constexpr int iCmastmetertype = 9;
    static const std::array<CoreAnsx, iCmastmetertype> sCmastmetertype;
    static constexpr int iCmastoptimization = 26;
    static const std::array<CoreAnsx, iCmastoptimization> sCmastoptimization;
    static constexpr int iCmastaudioquality = 5;
    static const std::array<CoreAnsx, iCmastaudioquality> sCmastaudioquality;
    static constexpr int iCmasthdim = 20;
    static const std::array<CoreAnsx, iCmasthdim> sCmasthdim;
    static constexpr int iCmastboot = 2;
    static const std::array<CoreAnsx, iCmastboot> sCmastboot;
    static constexpr int iCmastscanboot = 2;
    static const std::array<CoreAnsx, iCmastscanboot> sCmastscanboot;
    static constexpr int iCmastnodrop = 2;
    static const std::array<CoreAnsx, iCmastnodrop> sCmastnodrop;
    static constexpr int iCmastthreadpriority = 5;
    static const std::array<CoreAnsx, iCmastthreadpriority> sCmastthreadpriority;
    static constexpr int iCmastdspbuffers = 7;
    static const std::array<CoreAnsx, iCmastdspbuffers> sCmastdspbuffers;
    static constexpr int iClfo_ratequantize = 8;
    static const std::array<CoreAnsx, iClfo_ratequantize> sClfo_ratequantize;
    static constexpr int iCglobsmooth = 32;
    static const std::array<CoreAnsx, iCglobsmooth> sCglobsmooth;
    static constexpr int iCdiskbank = 10;
    static const std::array<CoreAnsx, iCdiskbank> sCdiskbank;
    static constexpr int iCevf_type = 58;
    static const std::array<CoreAnsx, iCevf_type> sCevf_type;
    static constexpr int iCevf_order = 4;
    static const std::array<CoreAnsx, iCevf_order> sCevf_order;
    static constexpr int iCenv_attacksmooth = 1;
    static const std::array<CoreAnsx, iCenv_attacksmooth> sCenv_attacksmooth;
    static constexpr int iCenv_curve = 10;
    static const std::array<CoreAnsx, iCenv_curve> sCenv_curve;
    static constexpr int iCdyn_type = 2;
    static const std::array<CoreAnsx, iCdyn_type> sCdyn_type;
    static constexpr int iCdyn_curve = 10;
    static const std::array<CoreAnsx, iCdyn_curve> sCdyn_curve;
    static constexpr int iCprm2prelabel = 9;
    static const std::array<CoreAnsx, iCprm2prelabel> sCprm2prelabel;

    // Units
    static constexpr const char* sCunitms = " ms";
    static constexpr const char* sCunitsc = " s";
    static constexpr const char* sCunithz = " Hz";
    static constexpr const char* sCunittimes = " times";
    static constexpr const char* sCunitdb = " dB";
    static constexpr const char* sCunitdeg = " dg";
    static constexpr const char* sCunitpc = " %";

    // General messages
    static constexpr const char* sCgenclearedbankprint = "BANK CLEARED";
    static constexpr const char* sCgenloadedprint = "LOADED:";
    static constexpr const char* sCgenloadingprint = "LOADING:";
    static constexpr const char* sCgensavingprint = "SAVING...";
    static constexpr const char* sCgendeletedprint = "DELETED:";
    static constexpr const char* sCgenmovedprint = "MOVED:";
    static constexpr const char* sCgenbanksavedprint = "BANK SAVED:";

    // Messages while kernels load
    static constexpr const char* sCkerhybridprint = "HYBRID LOADING...";
    static constexpr const char* sCkermonoprint = "MONO LOADING...";

    // Program pages
    static constexpr const char* sCviewgaininlabel = "GAIN IN";
    static constexpr const char* sCviewgainoutlabel = "GAIN OUT";
    static constexpr const char* sCviewgainslabel = "GAINS";

    // Kernel page
    static constexpr const char* sCkerncleanlabel = "CLEAN";
    static constexpr const char* sCkernevenlabel = "EVEN";
    static constexpr const char* sCkernoddslabel = "ODD";
    static constexpr const char* sCkerndirlabel = "TIMED:";
    static constexpr const char* sCkernfftlabel = "FREQD:";
    static constexpr const char* sCkernfadeoutlabel = "FADE:";
    static constexpr const char* sCkernhdimlabel = "KERNELS";

    // Master pages
    static constexpr const char* sCmastmodelabel = "MODE";
    static constexpr const char* sCmastfontcolourlabel = "COLOUR";
    static constexpr const char* sCmastmetertypelabel = "METERS";
    static constexpr const char* sCmastoptimizationlabel = "OPT TIMED";
    static constexpr const char* sCmastoptimizationfftlabel = "OPT FREQD";
    static constexpr const char* sCmastaudioqualitylabel = "QUALITY";
    static constexpr const char* sCmasthdimlabel = "KERNELS";
    static constexpr const char* sCmastbootlabel = "*BOOT";
    static constexpr const char* sCmastscanbootlabel = "*SCAN BOOT";
    static constexpr const char* sCmastforceratelabel = "RATE CNV";
    static constexpr const char* sCmastnodroplabel = "GHOST MODE";
    static constexpr const char* sCmastloaderprioritylabel = "LOADER PR";
    static constexpr const char* sCmastprogramratelabel = "PROG RATE";
    static constexpr const char* sCmastforceoffsetlabel = "*OFFSET";
    static constexpr const char* sCmastforcelengthlabel = "*L TIMED";
    static constexpr const char* sCmastforcelengthfftlabel = "*L FREQD";
    static constexpr const char* sCmastguiratelabel = "*GUI RATE";
    static constexpr const char* sCmastskinlabel = "*SKIN";
    static constexpr const char* sCmastversionlabel = "VERSION";
    static constexpr const char* sCmastaheadlabel = "*AHEAD";
    static constexpr const char* sCmastdspbufferlabels = "*DSPBUFFER";

    // MIDI page
    static constexpr const char* sCmidimixlabel = "";
    static constexpr const char* sCmidictrlabel = "Ctr:";
    static constexpr const char* sCmidichlabel = "Ch:";
    static constexpr const char* sCmidivaluelabel = "Val:";

    // LFO page
    static constexpr const char* sClfo_minratelabel = "MnRate:";
    static constexpr const char* sClfo_maxratelabel = "MxRate:";
    static constexpr const char* sClfo_ratequantizelabel = "Q:";
    static constexpr const char* sClfo_ratesourcelabel = "RateSc:";
    static constexpr const char* sClfo_shapelabel = "Shape:";
    static constexpr const char* sClfo_phaselabel = "Phase:";
    static constexpr const char* sClfo_phasesourcelabel = "PhseSc:";

    // Global page
    static constexpr const char* sCglobstatuslabel = "S:";
    static constexpr const char* sCglobvaluelabel = "V:";
    static constexpr const char* sCglobmixlabel = "MIX";
    static constexpr const char* sCglobgainpadinlabel = "PAD IN:";
    static constexpr const char* sCglobgainpadoutlabel = "PAD OUT:";
    static constexpr const char* sCglobprogramratelabel = "RATE:";
    static constexpr const char* sCglobprogramratestatuslabel = "RATE S:";
    static constexpr const char* sCglobfeedbackfactorlabel = "FEEDBK:";
    static constexpr const char* sCglobfeedbacksourcelabel = "FEEDBK SC:";
    static constexpr const char* sCgloblookaheadlabel = "AHEAD:";
    static constexpr const char* sCgloblookaheadsourcelabel = "AHEAD SC:";
    static constexpr const char* sCglobgaindryfactorlabel = "DRY:";
    static constexpr const char* sCglobgaindrysourcelabel = "DRY SC:";
    static constexpr const char* sCglobsmoothlabel = "SMOOTH:";

    // Disk page
    static constexpr const char* sCdisklibrarylabel = "SELECT LIBRARY:";
    static constexpr const char* sCdiskbanklabel = "SELECT BANK:";
    static constexpr const char* sCdiskallcmemlabel = "LOCAL MEM:";
    static constexpr const char* sCdiskshrdmemlabel = "SHARED MEM:";
    static constexpr const char* sCdisklatencylabel = "LATENCY:";
    static constexpr const char* sCdiskversionlabel = "VERSION:";
    static constexpr const char* sCdiskbridge_label = "BRIDGE:";
    static constexpr const char* sCdiskserver_label = "SERVER:";
    static constexpr const char* sCdiskbufferslabel = "BUFFERS:";

    // Function page and parameter pages
    static constexpr const char* sCfun_alabel = "A:";
    static constexpr const char* sCfun_adblabel = "(dB)";
    static constexpr const char* sCfun_blabel = "B:";
    static constexpr const char* sCfun_bdblabel = "(dB)";
    static constexpr const char* sCfun_funlabel = "FUN:";

    // Envelope-follower page
    static constexpr const char* sCevf_minattacklabel = "Att Min:";
    static constexpr const char* sCevf_maxattacklabel = "Att Max:";
    static constexpr const char* sCevf_attacksourcelabel = "Att Sc:";
    static constexpr const char* sCevf_dattacksourcelabel = "Dyn Att Sc:";
    static constexpr const char* sCevf_minreleaselabel = "Rel Min:";
    static constexpr const char* sCevf_maxreleaselabel = "Rel Max:";
    static constexpr const char* sCevf_releasesourcelabel = "Rel Sc:";
    static constexpr const char* sCevf_dreleasesourcelabel = "Dyn Rel Sc:";
    static constexpr const char* sCevf_outputbalancelabel = "I/O Bal:";
    static constexpr const char* sCevf_highpasslabel = "Highpass:";
    static constexpr const char* sCevf_highpassorderlabel = "O:";
    static constexpr const char* sCevf_highpasssourcelabel = "Highpass Sc:";
    static constexpr const char* sCevf_explabel = "Env Type:";

    // Memory page
    static constexpr const char* sCmemobanklabel = "BANK:";
    static constexpr const char* sCmemomemorylabel = "MEMORY:";
    static constexpr const char* sCmemoemptylabel = "<empty>";
    static constexpr const char* sCmemonamelabel = "NAME:";
    static constexpr const char* sCmemocatlabel = "CAT:";
    static constexpr const char* sCmemodesclabel = "DESC:";
    static constexpr const char* sCmemonewnamelabel = "NEW:";

    // Envelope page
    static constexpr const char* sCenv_activsourcelabel = "ActivSc:";
    static constexpr const char* sCenv_deactivsourcelabel = "DeactSc:";
    static constexpr const char* sCenv_levelstartlabel = "Start:";
    static constexpr const char* sCenv_levelattacklabel = "Attack:";
    static constexpr const char* sCenv_levelbreaklabel = "Break:";
    static constexpr const char* sCenv_levelsustainlabel = "Sustain:";
    static constexpr const char* sCenv_levelmodfactorlabel = "Amount:";
    static constexpr const char* sCenv_levelmodsourcelabel = "AmountSc:";
    static constexpr const char* sCenv_attacklabel = "Attack:";
    static constexpr const char* sCenv_decaylabel = "Decay:";
    static constexpr const char* sCenv_slopelabel = "Slope:";
    static constexpr const char* sCenv_releaselabel = "Release:";
    static constexpr const char* sCenv_modfactorlabel = "Amount:";
    static constexpr const char* sCenv_modsourcelabel = "AmountSc:";
    static constexpr const char* sCenv_levellabel = "Level:";
    static constexpr const char* sCenv_timelabel = "Time:";
    static constexpr const char* sCenv_curvelabel = "Curve:";

    // Dynamics page
    static constexpr const char* sCdyn_typelabel = "Dynmc Type:";
    static constexpr const char* sCdyn_tresholdsourcelabel = "Thold Sc:";
    static constexpr const char* sCdyn_inputsourcelabel = "Input Sc:";
    static constexpr const char* sCdyn_ratiosourcelabel = "Ratio Sc:";
    static constexpr const char* sCdyn_ratiocurvelabel = "Curve:";
    static constexpr const char* sCdyn_rangelimitlabel = "Range:";
    static constexpr const char* sCdyn_gainpadfactorlabel = "Mkeup:";

    // Parameter visibility and naming
    static constexpr const char* sCprm_visiblelabel = "Visible:";
    static constexpr const char* sCprm_invisiblelabel = "Invisib:";
    static constexpr const char* sCprm_prmnotlabeled = "UNDEFINED";

    // Parameter editing
    static constexpr const char* sCprm2labellabel = "Label:";
    static constexpr const char* sCprm2unitlabel = "Unit:";
    static constexpr const char* sCprm2preunitlabel = "Pre lb:";
    static constexpr const char* sCprm2postunitlabel = "Post lb:";
    static constexpr const char* sCprm2prelabellabel = "Assign:";
    static constexpr const char* sCprm2minlabel = "Min:";
    static constexpr const char* sCprm2maxlabel = "Max:";
    static constexpr const char* sCprm2barminlabel = "Bar min:";
    static constexpr const char* sCprm2barmaxlabel = "Bar max:";
};
