#include "DataLclz.h"

const std::array<CoreAnsx, DataLclz::iCgeneoffon> DataLclz::sCgeneoffon{"OFF", "ON "};
const std::array<CoreAnsx, DataLclz::iCkernhdim> DataLclz::sCkernhdim{
    "0 Max   ", "1 Clean ", "2 (1st) ", "3 (2nd) ", "4 (3rd) ", "5 (4th) ", "6 (5th) ",
    "7 (6th) ", "8 (7th) ", "9 (8th) ", "10 (9th)", "11(10th)", "12(11th)", "13(12th)",
    "14(13rd)", "15(14th)", "16(15th)", "17(16th)", "18(17th)", "19(18th)", "20(19th)"};
const std::array<CoreAnsx, DataLclz::iCmastmode> DataLclz::sCmastmode{"0 Simple       ", "1 Guru         "};
const std::array<CoreAnsx, DataLclz::iCmastmetertype> DataLclz::sCmastmetertype{
    "0 Average      ", "1 RMS          ", "2 Peak         ", "3 Average 17   ", "4 RMS 17       ",
    "5 EVF          ", "6 EVF 17       ", "7 VU           ", "8 TRUE RMS 17  "};
const std::array<CoreAnsx, DataLclz::iCmastoptimization> DataLclz::sCmastoptimization{
    "1 FPU 1Stereo  ", "2 SSE2 2Mono   ", "3 FPU 2Mono    ", "4 FPUf 1Stereo ", "5 SSE2f 2Mono  ",
    "6 FFTW 2Mono   ", "7 FFTW pa 2Mono", "8 FFTW ch 2Mono", "9 IPPS 2Mono   ", "10IPPS pa 2Mono",
    "11IPPS ch 2Mono", "12CUDA pa 2Mono", "13CUDA en 2Mono", "14CUDA ch 2Mono", "15CUDA ac 2Mono",
    "16RESE         ", "17RESE         ", "18IPPS 7b 2Mono", "19IPPS 7t 2Mono", "20IPPS 7z 2Mono",
    "21IPPS 7t 2Mono", "22IPPS 7? 2Mono", "23IPPS 7x 2Mono", "24IPPS 7p 2Mono", "25IPPS 7f 2Mono",
    "26IPPS 7l 2Mono"};
const std::array<CoreAnsx, DataLclz::iCmastaudioquality> DataLclz::sCmastaudioquality{"1", "2", "3", "4",
                                                                                      "5"};
const std::array<CoreAnsx, DataLclz::iCmasthdim> DataLclz::sCmasthdim{
    "Clean only   ", "2  (1st harm)", "3  (2nd harm)", "4  (3rd harm)", "5  (4th harm)",
    "6  (5th harm)", "7  (6th harm)", "8  (7th harm)", "9  (8th harm)", "10 (9th harm)",
    "11 (10th hrm)", "12 (11th hrm)", "13 (12th hrm)", "14 (13th hrm)", "15 (14th hrm)",
    "16 (15th hrm)", "17 (16th hrm)", "18 (17th hrm)", "19 (18th hrm)", "20 (19th hrm)"};
const std::array<CoreAnsx, DataLclz::iCmastboot> DataLclz::sCmastboot{"0 slow", "1 fast"};
const std::array<CoreAnsx, DataLclz::iCmastscanboot> DataLclz::sCmastscanboot{"0 fast", "1 recovery"};
const std::array<CoreAnsx, DataLclz::iCmastnodrop> DataLclz::sCmastnodrop{"0 no", "1 yes"};
const std::array<CoreAnsx, DataLclz::iCmastthreadpriority> DataLclz::sCmastthreadpriority{
    "0 lowest", "1 lower", "2 normal", "3 higher", "4 highest"};
const std::array<CoreAnsx, DataLclz::iCmastdspbuffers> DataLclz::sCmastdspbuffers{
    "128", "256", "512", "1024", "2048", "4096", "8192"};
const std::array<CoreAnsx, DataLclz::iClfo_ratequantize> DataLclz::sClfo_ratequantize{"-1", "1",  "2",  "4",
                                                                                      "8",  "16", "32", "64"};
const std::array<CoreAnsx, DataLclz::iCglobsmooth> DataLclz::sCglobsmooth{
    "OFF",   "LINEAR", "PARAB", "CUBIC", "POW 4", "POW 5", "POW 6", "POW 7", "POW 8", "POW 9", "POW10",
    "POW11", "POW12",  "POW13", "POW14", "POW15", "POW16", "POW17", "POW18", "POW19", "EXP",   "LINDB",
    "PARDB", "CUBDB",  "PW4DB", "PW5DB", "PW6DB", "PW7DB", "PW8DB", "PW9DB", "EXPDB", "HANN"};
const std::array<CoreAnsx, DataLclz::iCdiskbank> DataLclz::sCdiskbank{
    "100..199", "200..299", "300..399", "400..499", "500..599",
    "600..699", "700..799", "800..899", "900..999", "000..099"};
const std::array<CoreAnsx, DataLclz::iCevf_type> DataLclz::sCevf_type{
    "AVR    ", "RMS    ", "Peak   ", "AVR 17 ", "RMS 17 ", "EVF    ", "EVF 17 ", "VU     ", "TRMS 17",
    "OFF    ", "Peak D1", "Peak D2", "Peak D3", "Peak D4", "Peak D5", "RMS D1 ", "RMS D2 ", "RMS D3 ",
    "RMS D4 ", "RMS D5 ", "Peak F1", "Peak F2", "Peak F3", "Peak F4", "Peak F5", "Peak A1", "Peak A2",
    "Peak A3", "Peak A4", "Peak A5", "RMS M  ", "RMS IN ", "Peak IN", "VU Pure", "RMS IND", "Peak ID",
    "RMS INV", "Peak IV", "J Vu   ", "J Peak4", "J PeakM", "J Iec1 ", "J Iec2 ", "J K RMS", "J KPeak",
    "J 128lS", "J 128lM", "J Peak ", "E 128lS", "E 128lM", "EPeakM4", "E PeakM", "J 128lI", "E 128lI",
    "J 128lR", "E 128lR", "J 128lT", "E 128lT"};
const std::array<CoreAnsx, DataLclz::iCevf_order> DataLclz::sCevf_order{"2", "4", "6", "8"};
const std::array<CoreAnsx, DataLclz::iCenv_attacksmooth> DataLclz::sCenv_attacksmooth{"JOIN"};
const std::array<CoreAnsx, DataLclz::iCenv_curve> DataLclz::sCenv_curve{
    "LINEAR", "CURVE 1", "CURVE 2", "CURVE 3", "CURVE 4", "CURVE 5", "CURVE 6", "CURVE 7", "CURVE 8", "EXP"};
const std::array<CoreAnsx, DataLclz::iCdyn_type> DataLclz::sCdyn_type{"COMP", "EXPN"};
const std::array<CoreAnsx, DataLclz::iCdyn_curve> DataLclz::sCdyn_curve{
    "LINEAR", "ANALOG", "EXP 1", "EXP 2", "EXP 3", "EXP 4", "EXP 5", "EXP 6", "EXP 7", "EXP 8"};
const std::array<CoreAnsx, DataLclz::iCprm2prelabel> DataLclz::sCprm2prelabel{
    "No ", "MIX1", "MIX2", "MIX3", "MIX4", "MIX5", "MIX6", "MIX7", "MIX8"};
